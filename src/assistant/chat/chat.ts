import { CircleOff, Gem, Scale, Zap } from '@lucide/vue'
import { computed, markRaw, reactive, ref } from 'vue'
import type { User } from '../../shell/store'
import type { Agent, Attachment, ClarifyingQuestion, Conversation, Quote } from './records'

/** Thinking modes: how long the assistant thinks about a question. The chosen `value` is sent with the question. */
export const modeList = [
  { label: '关闭', value: 'none', description: '不启用思考，快速输出答案', icon: markRaw(CircleOff) },
  { label: '快速', value: 'low', description: '优先响应速度，适合简单任务与快速问答', icon: markRaw(Zap) },
  { label: '均衡', value: 'high', description: '性能与效果均衡，适合大多数日常工作', icon: markRaw(Scale) },
  { label: '极致', value: 'max', description: '优先深度准确性，适合复杂且高要求任务', icon: markRaw(Gem) },
]

/**
 * State of the assistant tab. The functions that change it are in other files (`ask.ts`, `conversations.ts`,
 * `answer_polling.ts`), so that the tab can be rendered before those have been loaded.
 */
export const chat = reactive({
  /** The agents that can answer. Empty until they are loaded, and while the AI service is under maintenance. */
  apiList: [] as Agent[],
  /** True if the service has no agents, or if the list hasn't arrived after 3 seconds. */
  noAgents: false,
  /** The agent that the user has chosen; empty until the agents are loaded. */
  apiData: {} as Partial<Agent>,
  modeData: modeList[1]!,

  /** The user's conversations, most recent first. */
  historyDialogueData: [] as Conversation[],
  /** Id of the conversation on screen; empty while the user is starting a new one. */
  currentChatId: '',
  /** Whether the screen scrolls down as the answer grows. */
  autoScroll: true,

  /** The question that the user is writing: its text, its pictures and the conversations it quotes. */
  iptValue: '',
  fileList: [] as Attachment[],
  quoteList: [] as Quote[],
  /** Id of a new conversation that was created only to upload pictures; its first question hasn't been sent yet. */
  sessionId: '',
  /** Whether a question is being checked and sent. */
  isAsking: false,
  /** Whether the question is written in the full-screen editor. */
  showFullScreen: false,

  /** The signed-in user; undefined until the history drawer (the list of conversations) has been opened. */
  userInfo: undefined as User | undefined,
  balance: undefined as number | undefined,
  freeTimes: 0,
  /** The pictures in the full-screen preview, and the index of the visible one (undefined: the preview is closed). */
  seen: { pictures: [] as string[], at: undefined as number | undefined },
  /** The popup in the middle of the screen, rendered by `offers.vue`. */
  popup: '' as '' | 'signIn' | 'freeTrial' | 'firstTopUp' | 'shortage',
})

export const currentConversation = computed(() => chat.historyDialogueData.find(({ id }) => id === chat.currentChatId))
export const lastRun = computed(() => currentConversation.value?.list.at(-1))

/** Whether the user is selecting questions and answers to share. */
export const startShare = ref(false)
export const allChecked = ({ list }: Conversation): boolean => list.every(({ checked }) => checked)
export function checkedDialogueAll(conversation: Conversation): void {
  const all = allChecked(conversation)
  for (const run of conversation.list) run.checked = !all
}

/** The user's phone number with its middle digits hidden; empty if the user signed up by email or WeChat. */
export const maskPhone = computed(() => {
  const phone = chat.userInfo?.uphone ?? ''
  return phone.length === 11 ? phone.replace(/^(...).{4}/, '$1****') : phone
})

/** Questions that the assistant asks back and that the user hasn't answered yet; undefined if there are none. */
export const planList = computed((): ClarifyingQuestion[] | undefined => {
  const run = currentConversation.value?.is_share ? undefined : lastRun.value
  return run?.status === 'waiting_for_input' && !run.loading ? run.planList : undefined
})

/** Part numbers in the last answer on screen. The app suggests suppliers for them. */
export const codeList = computed((): string[] => {
  const run = currentConversation.value?.is_share ? undefined : lastRun.value
  return run?.status === 'success' && !run.loading ? run.codeList : []
})

/** How many questions the user can still ask; undefined until the balance is loaded. */
export const questionsLeft = computed(
  () => chat.freeTimes || (chat.balance === undefined ? undefined : Math.floor(chat.balance / beansPerQuestion.value)),
)

export const beansPerQuestion = computed(() => ((chat.apiData.cost ?? 0) > 0 ? chat.apiData.cost! : 8))

export const maxLength = 3_000
