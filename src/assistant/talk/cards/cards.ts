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
  /** The name of an argument. If a call has this argument, the card shows its value instead of `title`. */
  named?: string
  /** The names of the arguments that the open card shows. */
  fields?: string[]
}

const search = (title: string, ...fields: string[]): Card => ({ icon: Search, title, fields })
const work = (icon: Component, field: string): Card => ({
  icon,
  title: '工具调用中',
  named: 'description',
  fields: [field],
})

/** The cards for the tools of the AI service. Calls of other tools aren't shown. */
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

/** Converts an argument to text. It can be a text, a number, or a list of them. */
const argumentText = (value: unknown): string => (Array.isArray(value) ? value.join('、') : String(value ?? ''))

/** Returns the card of a tool call, with the arguments that have arrived so far. */
export function toolCallCard({ name, params }: ToolCall) {
  if (!Object.hasOwn(toolComponentMap, name)) return undefined
  const { icon, title, named, fields } = toolComponentMap[name]!
  const given = typeof params === 'object' ? params : {}
  return {
    icon,
    title: (named && argumentText(given[named])) || title,
    /** The texts in the open card; undefined if the card can't be opened. */
    fields: fields?.map((field) => argumentText(given[field])).filter(Boolean),
  }
}

/** Returns the answered clarifying questions with the user's answers as text; empty if there are no valid answers. */
export function answerList({ answer, questions }: ToolCall): { question: string; answers: string[] }[] {
  try {
    if (!answer) return []
    if (answer === 'reject') return questions!.map(({ question }) => ({ question, answers: ['跳过'] }))
    return Object.entries(JSON.parse(answer) as ClarifyingAnswers).flatMap(([id, given]) => {
      const asked = questions!.find(({ question_id }) => String(question_id) === id)
      return asked ? [{ question: asked.question, answers: answerTexts(given, asked) }] : []
    })
  } catch (error) {
    console.warn('The answers to a clarification can not be read', error)
    return []
  }
}

function answerTexts(given: ClarifyingAnswers[string], { options }: ClarifyingQuestion): string[] {
  if (typeof given === 'object' && !Array.isArray(given)) return given?.other ? [given.other] : []
  if (!given.length) return []
  return [given].flat().map((value) => options!.find((option) => String(option.value) === value)?.label ?? '')
}
