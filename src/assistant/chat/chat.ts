import { CircleOff, Gem, Scale, Zap } from '@lucide/vue'
import { computed, markRaw, reactive, ref } from 'vue'
import type { User } from '../../shell/store'
import type { Agent, Attachment, ClarifyingQuestion, Conversation, Quote } from './records'

/** How long the assistant thinks. `value` goes out with the question. */
export const modeList = [
  { label: '关闭', value: 'none', description: '不启用思考，快速输出答案', icon: markRaw(CircleOff) },
  { label: '快速', value: 'low', description: '优先响应速度，适合简单任务与快速问答', icon: markRaw(Zap) },
  { label: '均衡', value: 'high', description: '性能与效果均衡，适合大多数日常工作', icon: markRaw(Scale) },
  { label: '极致', value: 'max', description: '优先深度准确性，适合复杂且高要求任务', icon: markRaw(Gem) },
]

/**
 * What the assistant's tab shows and what is being written there. It stands apart from what works on it (`ask.ts`,
 * `conversations.ts`, `answer_polling.ts`), so that the tab can be drawn before that has been loaded.
 */
export const chat = reactive({
  /** Empty until the agents have arrived, and while the service is under maintenance. */
  apiList: [] as Agent[],
  /** They have not arrived within a moment. */
  noAgents: false,
  /** The chosen agent. */
  apiData: {} as Partial<Agent>,
  modeData: modeList[1]!,

  /** Most recent first. */
  historyDialogueData: [] as Conversation[],
  /** Empty while a new conversation is being started. */
  currentChatId: '',
  /** The list follows the answer that grows at its end. */
  autoScroll: true,

  /** The question being written, with its pictures and quotes. */
  iptValue: '',
  fileList: [] as Attachment[],
  quoteList: [] as Quote[],
  /** A conversation that was opened for a picture before its first question. */
  sessionId: '',
  /** A question is being tested and sent. */
  isAsking: false,
  /** The question is written over the whole screen. */
  showFullScreen: false,

  /** Known once the list of conversations has been opened. */
  userInfo: undefined as User | undefined,
  balance: undefined as number | undefined,
  freeTimes: 0,
  /** Pictures that are being looked at, and which of them. */
  seen: { pictures: [] as string[], at: undefined as number | undefined },
  /** What is offered in the middle of the screen; `offers.vue` draws it. */
  popup: '' as '' | 'signIn' | 'freeTrial' | 'firstTopUp' | 'shortage',
})

export const currentConversation = computed(() => chat.historyDialogueData.find(({ id }) => id === chat.currentChatId))
export const lastRun = computed(() => currentConversation.value?.list.at(-1))

/** Runs are being chosen to be shared. */
export const startShare = ref(false)
export const allChecked = ({ list }: Conversation): boolean => list.every(({ checked }) => checked)
export function checkedDialogueAll(conversation: Conversation): void {
  const all = allChecked(conversation)
  for (const run of conversation.list) run.checked = !all
}

/** The user's phone number with its middle hidden. Whoever signed up by mail or WeChat has none. */
export const maskPhone = computed(() => {
  const phone = chat.userInfo?.uphone ?? ''
  return phone.length === 11 ? phone.replace(/^(...).{4}/, '$1****') : phone
})

/** What the assistant asks back in the conversation on screen: its run waits for the answers. */
export const planList = computed((): ClarifyingQuestion[] | undefined => {
  const run = currentConversation.value?.is_share ? undefined : lastRun.value
  return run?.status === 'waiting_for_input' && !run.loading ? run.planList : undefined
})

/** The part numbers of the last answer on screen, for which suppliers are suggested. */
export const codeList = computed((): string[] => {
  const run = currentConversation.value?.is_share ? undefined : lastRun.value
  return run?.status === 'success' && !run.loading ? run.codeList : []
})

/** The questions that are left; unknown until the balance has been read. */
export const questionsLeft = computed(
  () => chat.freeTimes || (chat.balance === undefined ? undefined : Math.floor(chat.balance / beansPerQuestion.value)),
)

/** Beans for a question. */
export const beansPerQuestion = computed(() => ((chat.apiData.cost ?? 0) > 0 ? chat.apiData.cost! : 8))

export const maxLength = 3_000
