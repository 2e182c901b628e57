import {
  ChartLine,
  FileText,
  Globe,
  ListTodo,
  MessageCircleQuestionMark,
  MessagesSquare,
  Search,
  SquareTerminal,
} from '@lucide/vue'
import type { Component } from 'vue'
import type { ClarifyingAnswers, ClarifyingQuestion, ToolCall } from '../../chat/records'

interface Card {
  icon: Component
  title: string
  /** The argument that is the title, where there is one. */
  named?: string
  /** The arguments that the open card shows. */
  fields?: string[]
}

const search = (title: string, ...fields: string[]): Card => ({ icon: Search, title, fields })
const work = (icon: Component, field: string): Card => ({
  icon,
  title: '工具调用中',
  named: 'description',
  fields: [field],
})

/** What each tool of the AI service shows while it is used; one that is not listed shows nothing. */
const toolComponentMap: Record<string, Card> = {
  execute: work(SquareTerminal, 'command'),
  read_file: work(FileText, 'file_path'),
  knowledge_search: search('在资料库中搜索', 'query'),
  dataset_search: search('在资料库中搜索', 'query'),
  search_price: search('查询价格', 'code', 'brand'),
  search_product: search('获取元器件产品', 'keywords'),
  search_smd_marking: search('查询丝印', 'query'),
  web_search: { icon: Globe, title: '在网络中搜索', fields: ['query'] },
  task: { icon: ListTodo, title: '创建任务', fields: ['description'] },
  generate_chart: { icon: ChartLine, title: '生成图表' },
  read_thread: { icon: MessagesSquare, title: '已读取聊天' },
  ask_clarification: { icon: MessageCircleQuestionMark, title: '正在询问问题' },
}

/** Arguments can be texts, numbers or lists of them. */
const wordsOf = (value: unknown): string => (Array.isArray(value) ? value.join('、') : String(value ?? ''))

/** The card of a tool call, with what its arguments say as far as they have arrived. */
export function toolCallCard({ name, params }: ToolCall) {
  if (!Object.hasOwn(toolComponentMap, name)) return undefined
  const { icon, title, named, fields } = toolComponentMap[name]!
  const given = typeof params === 'object' ? params : {}
  return {
    icon,
    title: (named && wordsOf(given[named])) || title,
    /** Missing when the card has nothing to open. */
    fields: fields?.map((field) => wordsOf(given[field])).filter(Boolean),
  }
}

/** Every question that was answered, with the answers in words; nothing while they can't be told. */
export function answerList({ answer, questions }: ToolCall): { question: string; answers: string[] }[] {
  try {
    if (!answer) return []
    if (answer === 'reject') return questions!.map(({ question }) => ({ question, answers: ['跳过'] }))
    return Object.entries(JSON.parse(answer) as ClarifyingAnswers).flatMap(([id, given]) => {
      const asked = questions!.find(({ question_id }) => String(question_id) === id)
      return asked ? [{ question: asked.question, answers: inWords(given, asked) }] : []
    })
  } catch (error) {
    console.warn('The answers to a clarification can not be read', error)
    return []
  }
}

function inWords(given: ClarifyingAnswers[string], { options }: ClarifyingQuestion): string[] {
  if (typeof given === 'object' && !Array.isArray(given)) return given?.other ? [given.other] : []
  if (!given.length) return []
  return [given].flat().map((value) => options!.find((option) => String(option.value) === value)?.label ?? '')
}
