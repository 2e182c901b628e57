import { beforeEach, expect, test } from 'vitest'
import { http } from '../../platform/http'
import { storage } from '../../platform/storage'
import { answerDialog, dialogs } from '../../shell/dialogs'
import type { Screen } from '../../shell/navigation'
import { enquiryDraft, openEnquiryForm, useEnquiryButtons } from './enquiry_buttons'

const kept = new Map<string, string>()
const opened: [string, object?][] = []
const told: string[] = []
const screen = {
  open: (...to: [string, object?]) => opened.push(to),
  showBanner: (text: string) => told.push(text),
  ifStillHere: (work: Promise<unknown>) => work,
} as unknown as Screen

beforeEach(() => {
  kept.clear()
  opened.length = 0
  dialogs.questions.length = 0
  Object.assign(storage, {
    get: (key: string) => kept.get(key) ?? '',
    set: (key: string, value: string) => kept.set(key, value),
  })
})

const answer = (user: object | undefined) => {
  http.send = async () => user && { status: 200, text: JSON.stringify(user) }
}
const seller = (id_company: number) => ({ id_company, code_goods: 'LM358DR' })

test('the sellers go on to the form, without the own store', async () => {
  answer({ user: { id: 1 }, id_company: '2102' })
  await openEnquiryForm(screen, { chosen: [seller(2111), seller(2102), seller(2113)], code: 'LM358' })
  expect(opened).toEqual([['/moduleIC/pages/goods/q_price', { id: expect.any(String) }]])
  const { id } = opened[0]![1] as { id: string }
  expect(enquiryDraft.read(id)).toMatchObject({
    code: 'LM358',
    store_list: [{ id_company: 2111 }, { id_company: 2113 }],
  })
})

test('who has no company owns no store, not even that of company 1', async () => {
  answer({ user: { id: 1 }, id_company: 0 })
  await openEnquiryForm(screen, { chosen: [seller(1)], code: 'LM358' })
  expect(opened).toHaveLength(1)
})

test.each([
  ['the own store alone', { user: { id: 1 }, id_company: 2102 }, [seller(2102)], '不可以对自己进行询价'],
  ['nothing chosen', { user: { id: 1 }, id_company: 2102 }, [], '请勾选型号'],
  ['signed out', { res: 's' }, [seller(2102)], '询价前请先登录'],
])('%s opens no form', async (_, who, chosen, text) => {
  answer(who)
  const asking = openEnquiryForm(screen, { chosen, code: 'LM358' })
  await expect.poll(() => dialogs.questions[0]?.text).toBe(text)
  answerDialog(true)
  await asking
  expect(kept.has('qp_linshi_data')).toBe(false)
  expect(opened.map(([path]) => path)).toEqual(text === '询价前请先登录' ? ['/pages/personal/login'] : [])
})

test('whoever taps another button before the form has opened means that one', async () => {
  answer({ user: { id: 1 } })
  const { asking, start } = useEnquiryButtons(screen)
  start([seller(2111)], 'LM358DR')
  start([seller(2113)], 'NE555DR')
  expect(asking.value).toEqual([seller(2113)])
  await expect.poll(() => asking.value).toEqual([])
  expect(opened).toHaveLength(1)
  const { id } = opened[0]![1] as { id: string }
  expect(enquiryDraft.read(id)).toMatchObject({ code: 'NE555DR', store_list: [{ id_company: 2113 }] })
})

test('a server that is silent opens nothing', async () => {
  answer(undefined)
  await openEnquiryForm(screen, { chosen: [seller(2111)], code: 'LM358' })
  expect([told, opened]).toEqual([['网络出错，请重试'], []])
})
