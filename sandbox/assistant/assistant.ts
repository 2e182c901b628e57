/*
 * Plays an AI chat service with scripted answers. A question picks a script, `startStream`
 * schedules its pieces on the world's clock, the app collects them by polling, and `settle` then
 * stores the merged events and the final status. No timer ends a run: its status changes only when
 * a route calls `settle`, so a route that depends on the status has to settle the run first.
 * Conversations, shares, uploads and notes are plain in-memory collections created by `talksOf`,
 * and the routes change them in place.
 */
import { createHash } from 'node:crypto'
import { type Context, Hono } from 'hono'
import type { Agent, Reference, RunStatus, ServerRun } from '../../src/assistant/chat/records'
import { beanRoutes, charge } from '../wallet/beans'
import { type Market, market } from '../world/market'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'
import {
  type AnswerStream,
  completedEvents,
  duePieces,
  isOver,
  mergePieces,
  resumeStream,
  scheduleSteps,
  textOf,
} from './answer_stream'
import { aboutPart, stockOf } from './parts'
import {
  DOCUMENTS,
  FALLBACK_REPLY,
  FOLLOW_UP_ANSWERS,
  type Reply,
  SCRIPTED_ANSWERS,
  type ScriptedAnswer,
  SHORT_ANSWERS,
  type Step,
} from './scripted_answers'

/** A question with its answer, which is complete or still being streamed. */
interface KeptRun {
  run: ServerRun
  /** The scripted answer that this run streams. */
  tale: Reply
  /**
   * Remains set after `settle` has ended the run, because the app may not have received the last
   * pieces yet. The poll that reports FINISH clears it.
   */
  stream?: AnswerStream
  /** Status that the run gets when its stream has ended. */
  end: RunStatus
}

interface Conversation {
  id: string
  title: string
  /**
   * Compared by identity with the person of the request, so it must be the world's own object and
   * not a copy.
   */
  owner: Person
  runs: KeptRun[]
}

/**
 * Adds the routes of the AI service: questions, conversations, shared answers, uploaded pictures, notes on documents,
 * and beans.
 */
export function assistantRoutes(app: Hono, world: World): void {
  const ai = new Hono()
  const { talks, shares, files, notes } = world.data(talksOf)
  // A conversation of somebody else gives undefined, just like an unknown id, so the routes answer
  // both cases alike.
  const talkOf = (c: Context, id: unknown) => talks.find((talk) => talk.id === id && talk.owner === world.personOf(c))
  // These responses have two envelopes: the outer one of `ok`, and inside its data another one
  // with its own `code`. `refused` therefore reports 404 in the inner envelope only.
  const inner = <T>(c: Context, data: T) => ok(c, { code: 200, data })
  const refused = (c: Context) => ok(c, { code: 404 })

  ai.get('/get/user', (c) => {
    const person = world.personOf(c)
    return c.json(person ? { user: person.user } : {})
  })
  // The base URL of this service ends in "/api", and some requests of the app add "/api" again.
  for (const base of ['', '/api']) {
    ai.get(`${base}/agent/list`, (c) => inner(c, agents))
    ai.get(`${base}/get/all`, (c) => c.json(agents))
  }

  ai.post('/agent/new/session', (c) => withSignedIn(c, world, () => ok(c, newId(world))))
  ai.post('/agent/app/ask', async (c) => {
    const { messages, session_id, model, files: sent = [], reference_thread_ids = [] } = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      const agent = agents.find(({ id }) => id === model)
      const question = String(messages)
      const known = talkOf(c, session_id)
      // Ends runs whose stream is over. Otherwise, the last run could still have the status "running" and block the
      // question.
      for (const kept of known?.runs ?? []) settle(kept, world.now())
      // The checks run before `charge`, so a question that is refused here costs no beans. A
      // question of exactly 3,000 characters still passes.
      if (!agent || !question.trim() || question.length > 3_000) return refuseWith(c, '提问内容不正确')
      if (known?.runs.some(({ run }) => run.status === 'running')) return refuseWith(c, '上一个问题还在回答中')
      if (!charge(world, person, agent.cost!)) return refuseWith(c, 'Kalvo豆不足，请先充值')

      const talk = known ?? { id: String(session_id), title: question.slice(0, 24), owner: person, runs: [] }
      toTop(talk)
      // Pictures of earlier questions can be sent again even if they aren't in `files`, such as
      // the one with the id "photo" in the sample conversation. Ids found in neither place are
      // dropped.
      const earlier = talks.flatMap(({ runs }) => runs.flatMap(({ run }) => run.kwargs?.attachments ?? []))
      const attachments = (sent as { id: string }[]).flatMap(({ id }) => {
        const file = files.get(id) ?? earlier.find((one) => one.id === id)
        return file ? { id, url: file.url } : []
      })
      const quotes = talks.filter(({ id }) => (reference_thread_ids as string[]).includes(id))
      const before = talk.runs.at(-1)?.run.codes ?? []
      // An id in `files` is a real upload and gets `uploadAnswer`. A picture known only from an
      // earlier question gets `pictureAnswer`. The text of the question counts only if there are
      // no attachments.
      const reply = attachments.some(({ id }) => files.has(id))
        ? uploadAnswer
        : attachments.length
          ? pictureAnswer
          : replyTo(question, before, world.data(market))
      const kept = ask(world, talk, question, reply, agent.agent_id)
      kept.run.kwargs = {
        attachments,
        thread_references: quotes.map(({ id, title }) => ({ thread_id: id, title })),
      }
      return ok(c)
    })
  })
  const toTop = (talk: Conversation) => {
    // For a new conversation `indexOf` returns -1, and `>>> 0` turns that into 4294967295.
    // `splice` then starts past the end and removes nothing, whereas a plain -1 would remove the
    // last conversation.
    talks.splice(talks.indexOf(talk) >>> 0, 1)
    talks.unshift(talk)
  }

  /**
   * Sends the new pieces of an answer. Waits at least 250 ms, to collect several, and at most 1 s if there are none.
   */
  ai.get('/agent/app/:id', async (c) => {
    const talk = talkOf(c, c.req.param('id'))
    const kept = talk?.runs.at(-1)
    if (!kept?.stream) return ok(c, undefined, { msg: 'NODATA' })
    for (let n = 0; n < 4; n++) {
      await new Promise((done) => setTimeout(done, 250))
      // Read again after each wait, because another request can replace or clear the stream in the
      // meantime.
      const { stream } = kept
      const pieces = stream ? duePieces(stream, world.now()) : []
      // Due pieces are sent before the run is settled, so the app gets the last ones before
      // FINISH. For example, if polling starts with a text answer, nothing is due after 250 ms,
      // and after 500 ms the pieces at 300, 345, 390, 435 and 480 ms go out together.
      if (stream && pieces.length) {
        stream.sent += pieces.length
        return ok(
          c,
          pieces.map(({ event }) => JSON.stringify(event)),
          { msg: 'SUCCESS' },
        )
      }
      settle(kept, world.now())
      if (kept.run.status === 'running') continue
      // Later polls of this run get NODATA.
      kept.stream = undefined
      return ok(c, undefined, { msg: 'FINISH' })
    }
    return ok(c, undefined, { msg: 'WAIT' })
  })
  ai.post('/agent/cache/app/:id/:run', (c) => {
    const stream = talkOf(c, c.req.param('id'))?.runs.at(-1)?.stream
    // Relies on `told`, which is updated when the conversation is loaded, so the app has to load
    // it before it reconnects. The clock is shifted so that the first piece not yet told is due at
    // once.
    if (stream) resumeStream(stream, world.now())
    return ok(c)
  })
  ai.post('/agent/cancel/:id/:run', (c) => {
    const kept = talkOf(c, c.req.param('id'))?.runs.find(({ run }) => run.run_id === c.req.param('run'))
    if (!kept?.stream) return refuseWith(c, '对话已经结束')
    // Cuts off what isn't due yet. With 5 pieces sent and 2 due, 7 remain, and the next poll still
    // delivers those 2. The status stays "running" until `settle` finds the shortened stream over
    // and applies `end`.
    kept.stream.pieces.length = kept.stream.sent + duePieces(kept.stream, world.now()).length
    kept.end = 'interrupted'
    return ok(c, kept.run.run_id)
  })
  ai.post('/agent/resume/app', async (c) => {
    const { thread_id, run_id, answer } = await requestFieldsOf(c)
    const kept = talkOf(c, thread_id)?.runs.find(({ run }) => run.run_id === run_id)
    // Only `settle` sets this status, so an answer is accepted once: `startStream` below sets the
    // run back to "running".
    if (kept?.run.status !== 'waiting_for_input') return refuseWith(c, '问题已经回答过了')
    const call = kept.run.events?.findLast(({ tool_calls }) => tool_calls?.[0]?.name === 'ask_clarification')
    const questions = kept.run.metadata?.clarification?.interrupts?.at(-1)?.questions
    // The stored event keeps the question together with its answer, so a conversation loaded later
    // shows both.
    Object.assign(call!.tool_calls![0]!, { answer, questions })
    // Continues the same run instead of adding one. A script with an `ask` step must have `then`,
    // as there is no fallback here.
    startStream(world, kept, kept.tale.then!(String(answer)))
    return ok(c)
  })

  ai.post('/agent/chat/list', async (c) => {
    const { current_page, page_size, messages = '', session_id } = await requestFieldsOf(c)
    const mine = talks.filter(
      ({ id, title, owner }) =>
        owner === world.personOf(c) && title.includes(String(messages)) && (!session_id || id === session_id),
    )
    // Pages count from 1: page 2 with a size of 10 covers the indexes 10 to 19. `total` counts the
    // matches on all pages.
    const from = (Number(current_page) - 1) * Number(page_size)
    const records = mine.slice(from, from + Number(page_size)).map(({ id, title, runs }) => {
      for (const kept of runs) settle(kept, world.now())
      // A listed conversation has at least one run, because a question is added in the same
      // synchronous step that creates the conversation.
      return { id, title, status: runs.at(-1)!.run.status }
    })
    return inner(c, { records, total: mine.length })
  })
  const recordOf = (talk: Conversation, kept: KeptRun): ServerRun => {
    settle(kept, world.now())
    const { run, stream } = kept
    const running = stream && run.status === 'running'
    const { goods } = world.data(market)
    // Builds a copy, so the partial events of a running answer don't end up in `run.events`, where
    // `settle` later adds the complete ones. Stock is looked up for each request and not stored.
    return {
      ...run,
      title: talk.title,
      events: [...run.events!, ...(running ? completedEvents(stream, world.now()) : [])],
      products: run.products?.map((one) => ({ ...one, quantity_available: stockOf(goods, one.product_number) })),
    }
  }
  const runsOf = (c: Context, talk: Conversation) => {
    const runs = talk.runs.map((kept) => recordOf(talk, kept))
    // Links are completed here and not in the stored runs, because the base is the URL of the
    // current request.
    return inner(c, absolute(c, runs))
  }
  ai.post('/agent/chat/session', async (c) => {
    const talk = talkOf(c, (await requestFieldsOf(c)).session_id)
    return talk ? runsOf(c, talk) : refused(c)
  })
  ai.post('/agent/chat/detail', async (c) => {
    const { session_id, chat_run_id } = await requestFieldsOf(c)
    const talk = talkOf(c, session_id)
    const kept = talk?.runs.find(({ run }) => run.run_id === chat_run_id)
    return kept ? inner(c, absolute(c, recordOf(talk!, kept))) : refused(c)
  })
  ai.post('/agent/chat/update', async (c) => {
    const { session_id, title } = await requestFieldsOf(c)
    const talk = talkOf(c, session_id)
    if (!talk || !String(title).trim()) return refuseWith(c, '对话不存在')
    talk.title = String(title).trim()
    toTop(talk)
    return ok(c)
  })
  ai.post('/agent/chat/del', async (c) => {
    const talk = talkOf(c, (await requestFieldsOf(c)).session_id)
    if (!talk) return refuseWith(c, '对话不存在')
    talks.splice(talks.indexOf(talk), 1)
    return ok(c)
  })
  ai.post('/agent/chat/vote', async (c) => {
    const { session_id, chat_run_id, vote_status } = await requestFieldsOf(c)
    const run = talkOf(c, session_id)?.runs.find(({ run }) => run.run_id === chat_run_id)?.run
    // New runs start with -1, which means that no vote was given. Any other value blocks a second
    // vote.
    if (!run || run.vote_status !== -1) return refuseWith(c, '已经评价过了')
    run.vote_status = Number(vote_status)
    return ok(c)
  })
  ai.post('/feedback/save', (c) => withSignedIn(c, world, () => ok(c)))

  ai.post('/agent/share', async (c) => {
    const { session_id, chat_run_ids, is_current_all } = await requestFieldsOf(c)
    const talk = talkOf(c, session_id)
    const runs = talk?.runs.filter(({ run }) => is_current_all || (chat_run_ids as string[]).includes(run.run_id))
    if (!runs?.length) return refuseWith(c, '没有可以分享的内容')
    const id = newId(world)
    // The share has its own title and list of runs, so renaming or deleting the conversation, or
    // asking more, doesn't change it. The runs themselves are the same objects, so an answer that
    // is still running continues in the share too.
    shares.set(id, { ...talk!, runs })
    return ok(c, id)
  })
  ai.post('/anon/agent/share/:id', (c) => {
    const talk = shares.get(c.req.param('id'))
    return talk ? runsOf(c, talk) : refused(c)
  })

  ai.post('/agent/upload/file/app/:session', async (c) => {
    const { file_name, content_type, file_data } = await requestFieldsOf(c)
    // Allows a plus sign, as in "image/svg+xml", but no parameters after the type.
    if (!/^image\/[\w+]+$/.test(String(content_type))) return refuseWith(c, '只能上传图片')
    return withSignedIn(c, world, () => {
      const id = String(world.newId())
      // The id in front keeps uploads with the same file name apart.
      const file = { id, url: `${id}/${file_name}`, type: String(content_type), data: String(file_data) }
      files.set(id, file)
      return ok(c, { data: { data: { id, url: file.url } } })
    })
  })
  ai.post('/agent/delete/file/:session/:id', (c) =>
    files.delete(c.req.param('id')) ? ok(c) : refuseWith(c, '文件不存在'),
  )
  ai.get('/aifile/file', (c) => {
    const url = c.req.query('fileUrl') ?? ''
    // `settle` gives documents the URL of their key plus ".md", so removing the ending leads back
    // to the key. Uploads are tried next, and any other name is redirected to the static pictures.
    const document = DOCUMENTS[url.replace(/\.md$/, '')]
    if (document) return c.text(document.text)
    const file = [...files.values()].find((one) => one.url === url)
    if (file) return c.body(Buffer.from(file.data, 'base64'), 200, { 'content-type': file.type })
    return c.redirect(`/app/ai/${encodeURIComponent(url)}`)
  })

  ai.post('/goods/ai', async (c) => {
    const { goods, stores } = world.data(market)
    const codes = String((await requestFieldsOf(c)).code).split(',')
    const list = codes.map((code) => {
      const offers = goods.filter(({ code_goods, state_goods }) => state_goods === 4 && code_goods.startsWith(code))
      // Keeps one offer per company. If a company has several, the map holds the last one, at the
      // position of the first.
      const ofEach = new Map(offers.map((one) => [one.id_company, one.id]))
      return [...ofEach].slice(0, 6).map(([company, id]) => ({ id, company_name: stores.get(company)!.name }))
    })
    return ok(c, { list })
  })

  ai.get('/agent/get/document/annotation', (c) => {
    const { file_id, paragraph_id = '' } = c.req.query()
    const mine = notes.filter((note) => note.owner === world.personOf(c))
    // Without a `paragraph_id`, only notes saved with an empty one match, not all notes of the
    // document. The comparison is strict and query values are strings, so notes must have been
    // saved with string ids.
    return ok(c, { data: mine.filter((note) => note.file_id === file_id && note.paragraph_id === paragraph_id) })
  })
  ai.post('/agent/document/annotation', async (c) => {
    const { file_id, paragraph_id, raw_content, position } = await requestFieldsOf(c)
    return withSignedIn(c, world, (owner) => {
      const create_time = world.now()
      notes.unshift({ id: world.newId(), owner, file_id, paragraph_id, raw_content, position, status: 0, create_time })
      return ok(c)
    })
  })
  ai.post('/agent/del/doc/annontation', async (c) => {
    const { id_annontation } = await requestFieldsOf(c)
    const place = notes.findIndex(({ id, owner }) => id === Number(id_annontation) && owner === world.personOf(c))
    // 0 is a valid place: it is the newest note, since notes are added at the front.
    if (place < 0) return refuseWith(c, '记录不存在')
    notes.splice(place, 1)
    return ok(c)
  })

  // Must come before `app.route`, which copies the routes that `ai` has by then.
  beanRoutes(ai, world)
  app.route('/api', ai)
}

const agents: Agent[] = [
  {
    id: '1',
    agent_id: 'Dravik4.5',
    name: 'Dravik4.5 专家',
    icon: '/app/ai/dravik.png',
    description: 'IC选型、国产替代、BOM生成、接口及驱动开发、应用方案',
    remark: 'IC选型、国产替代、BOM生成、接口及驱动开发、应用方案',
    cost: 8,
  },
  {
    id: '2',
    agent_id: 'Morvane-price',
    name: 'Morvane 价格专家',
    icon: '/app/ai/morvane.png',
    description: '现货报价、价格走势、批量采购成本',
    remark: '现货报价、价格走势、批量采购成本',
    cost: 8,
  },
  {
    id: '3',
    agent_id: 'Tesquil-select',
    name: 'Tesquil 选型专家',
    icon: '/app/ai/tesquil.png',
    description: '按参数选型、替代料对比、丝印识别',
    remark: '按参数选型、替代料对比、丝印识别',
    cost: 16,
  },
]

const newId = (world: World) => createHash('md5').update(`talk ${world.newId()}`).digest('hex')
/**
 * At least one scripted answer needs a picture. Otherwise, loading this module fails when
 * `uploadAnswer` reads the steps.
 */
const pictureAnswer = SCRIPTED_ANSWERS.find(({ picture }) => picture)!
/**
 * The answer to an uploaded picture. It says that the sandbox can't recognise pictures, and describes an LM358DR as an
 * example.
 */
const uploadAnswer: Reply = {
  ...pictureAnswer,
  steps: [{ say: '演示环境不能识别上传的图片，下面以一颗 **LM358DR** 为例。' }, ...pictureAnswer.steps],
}

/**
 * Tries the sources from specific to general: full scripts, short answers, data about a part, and
 * finally the fallback. Within a list the first match wins, so an earlier pattern beats a later
 * entry with exactly the same question.
 */
function replyTo(question: string, before: string[], trade: Market): Reply {
  const tale = SCRIPTED_ANSWERS.find((tale) => tale.question === question || tale.fits.test(question))
  if (tale) return tale
  const [, , say] =
    [...SHORT_ANSWERS, ...FOLLOW_UP_ANSWERS].find(([asked, fits]) => asked === question || fits.test(question)) ?? []
  return say ? { steps: [{ say }] } : (aboutPart(question, before, trade) ?? FALLBACK_REPLY)
}

/** Adds a question to a conversation, and starts to stream its answer. */
function ask(
  world: World,
  talk: Conversation,
  question: string,
  tale: KeptRun['tale'],
  agent_id = agents[0]!.agent_id,
): KeptRun {
  const run: ServerRun = {
    run_id: `r${world.newId()}`,
    status: 'running',
    agent_id,
    first_human_message: question,
    vote_status: -1,
    events: [],
  }
  const kept: KeptRun = { run, tale, end: 'success' }
  talk.runs.push(kept)
  // The sample conversations also come through here, without being charged.
  startStream(world, kept, tale.steps)
  return kept
}

function startStream(world: World, kept: KeptRun, steps: Step[]): void {
  const { run, tale } = kept
  // Step ids continue after the stored events, because `mergePieces` joins events with the same
  // id. After a reasoning step and a question (0 and 1), the continuation starts at 2. Tool
  // results add events but no steps, so they leave gaps and never cause duplicates.
  const pieces = scheduleSteps(steps, run.run_id, run.events!.length)
  kept.stream = { pieces, start: world.now(), sent: 0, told: 0 }
  // An error takes precedence over a question to the user. Cancelling overwrites this value later.
  kept.end = tale.error ? 'error' : steps.some((step) => 'ask' in step) ? 'waiting_for_input' : 'success'
  run.status = 'running'
}

/**
 * Ends a run whose stream is over: sets its final status, and adds the events, products and documents of the answer.
 */
function settle({ run, tale, stream, end }: KeptRun, now: number): void {
  // The check of the status makes repeated calls harmless: events are added once per stream. A
  // paused stream counts as 0 ms old, so it isn't over.
  if (run.status !== 'running' || !stream || !isOver(stream, now)) return
  run.status = end
  run.events!.push(...mergePieces(stream.pieces))
  if (end === 'error') run.error = tale.error
  if (end === 'waiting_for_input') {
    const questions = tale.steps.flatMap((step) => ('ask' in step ? step.ask : []))
    run.metadata = { agent_config_id: 'c1', clarification: { interrupts: [{ questions }] } }
    // The run isn't completed yet, so it gets no closing event. The user's answer starts another
    // stream, whose events are added to these.
    return
  }
  run.events!.push({ id: `${run.run_id}-end`, event_type: 'run_completed' })
  run.last_ai_message = textOf(run)
  // Failed and interrupted runs keep their text and closing event, but get no suggestions,
  // products or documents.
  if (end !== 'success') return
  run.codes = tale.codes
  run.suggestions = tale.suggestions
  run.products = tale.products
  run.documents = tale.documents?.map((key): Reference => {
    const { name, summary, attachments } = DOCUMENTS[key]!
    return { name, summary, attachments, url: `${key}.md`, document_id: `d-${key}`, file_id: `f-${key}` }
  })
}

/** Turns the links to datasheets into full URLs. */
const absolute = <T>(c: Context, record: T): T =>
  JSON.parse(JSON.stringify(record), (key, value) => (key === 'datasheet_url' ? new URL(value, c.req.url).href : value))

/**
 * The fields of type `unknown` are stored as the app sent them, without a check.
 */
interface Note {
  id: number
  owner: Person
  file_id: unknown
  paragraph_id: unknown
  raw_content: unknown
  position: unknown
  status: 0 | 1 | 2
  create_time: number
}

/**
 * Creates the data of the AI service. The test user "buyer" has a sample conversation for almost every scripted answer.
 */
function talksOf(world: World) {
  const owner = world.person('buyer')
  const shares = new Map<string, Conversation>()
  const files = new Map<string, { id: string; url: string; type: string; data: string }>()
  const notes: Note[] = []
  // Brings the short answers into the form of full scripts, so that the loop below can treat both
  // alike.
  const older = SHORT_ANSWERS.map(([title, fits, say]): ScriptedAnswer => ({
    title,
    question: title,
    fits,
    steps: [{ say }],
  }))

  const talks = [...SCRIPTED_ANSWERS, ...older].map((tale) => {
    // Puts hyphens into the 32 hex digits. The pattern covers the first 20, which gives groups of
    // 8, 4, 4, 4 and the remaining 12.
    const talk: Conversation = {
      id: newId(world).replace(/(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-'),
      title: tale.title,
      owner,
      runs: [],
    }
    const kept = ask(world, talk, tale.question, tale)
    if (tale.picture) kept.run.kwargs = { attachments: [{ id: 'photo', url: tale.picture }] }
    // This sample answer stays unfinished until the app reconnects to it.
    if (tale.title.startsWith('ESP32')) {
      kept.stream!.start = undefined
      // Loading the conversation shows the first step even though the paused clock stands at 0,
      // because `completedEvents` never lowers `told`. Reconnecting then continues with the second
      // step.
      kept.stream!.told = kept.stream!.pieces.filter(({ step }) => step === 0).length
      return talk
    }
    // With Infinity as the time, any started stream is over, so the sample is complete
    // immediately.
    settle(kept, Infinity)
    kept.stream = undefined
    return talk
  })
  return { talks, shares, files, notes }
}
