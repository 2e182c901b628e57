import MarkdownIt, { type StateBlock, type StateInline, type Token } from 'markdown-it'

/** A paragraph, a table, an item of a list …: what stands in the text, and what has been read there. */
export interface Block {
  source: string
  tokens: Token[]
  /** An item of a list, with its number where it has one. */
  item?: { number: string }
}

const md = new MarkdownIt({ breaks: true, linkify: true })
md.linkify.set({ fuzzyLink: false, fuzzyEmail: false })
md.validateLink = (url) => /^(https?:\/\/|data:image\/)/i.test(url)

// Chinese has no blanks between words, and its punctuation ends no emphasis: **注意：**请看
const CHINESE = /[“”‘’…—\u2e80-\u9fff\uff00-\uffef]/
md.inline.State = class extends md.inline.State {
  override scanDelims(start: number, canSplitWord: boolean) {
    const found = super.scanDelims(start, canSplitWord)
    const [before = ' ', after = ' '] = [this.src[start - 1], this.src[start + found.length]]
    if (!canSplitWord || !CHINESE.test(before + after)) return found
    return { ...found, can_open: /\S/.test(after), can_close: /\S/.test(before) }
  }
}

/** For each mark that a text has in vain: from where to where nothing closes it. It is looked for once, not from each. */
const barren = new WeakMap<object, Record<string, [from: number, to: number]>>()

/** Where a mark that stands at `from` is closed; -1: nowhere. `find` looks for it, and tells how far when there is none. */
function closing(state: object, mark: string, from: number, find: () => { at: number; end: number }): number {
  const known = barren.get(state) ?? {}
  const [start, stop] = known[mark] ?? [0, 0]
  if (start <= from && from < stop) return -1
  const { at, end } = find()
  if (at < 0) barren.set(state, { ...known, [mark]: [from, end] })
  return at
}

/** $x$ within a line, $$x$$ on its own. Prices such as $5 are no formulas. */
const DOLLARS = /\$\$([^$]+)\$\$|\$((?:\\.|[^\\$\s])(?:[^$\n]*[^\\$\s])?)\$(?!\d)/y

/** \(x\) within a line, \[x\] on its own. */
const BRACKETS: Record<string, string> = { '\\(': '\\)', '\\[': '\\]' }

function formulaAt(state: StateInline): { content: string; block: boolean; end: number } | undefined {
  const { src, pos } = state
  const open = src.slice(pos, pos + 2)
  const close = BRACKETS[open]
  if (!close) {
    DOLLARS.lastIndex = pos
    const [whole, block, inline] = DOLLARS.exec(src) ?? []
    return whole ? { content: (block ?? inline)!, block: !!block, end: DOLLARS.lastIndex } : undefined
  }
  const block = open === '\\['
  const at = closing(state, open, pos, () => {
    const line = block ? -1 : src.indexOf('\n', pos)
    const end = line < 0 ? src.length : line
    return { at: src.slice(pos, end).indexOf(close, 3), end }
  })
  return at < 0 ? undefined : { content: src.slice(pos + 2, pos + at), block, end: pos + at + 2 }
}

function formula(state: StateInline, silent: boolean): boolean {
  const found = formulaAt(state)
  if (!found || found.end > state.posMax) return false
  if (!silent) {
    const token = state.push('formula', '', 0)
    token.content = found.content
    token.markup = found.block ? 'block' : 'inline'
  }
  state.pos = found.end
  return true
}
md.inline.ruler.before('escape', 'formula', formula)

/** A formula over several lines, which could otherwise be taken for a list or a heading. */
function formulaLines(state: StateBlock, start: number, end: number, silent: boolean): boolean {
  const textOf = (line: number) => state.src.slice(state.bMarks[line]! + state.tShift[line]!, state.eMarks[line]).trim()
  const open = textOf(start).slice(0, 2)
  const close = { $$: '$$', '\\[': '\\]' }[open]
  if (!close || textOf(start).includes(close, 2)) return false
  const last = closing(state, open, start, () => {
    let line = start + 1
    while (line < end && !textOf(line).endsWith(close)) line++
    return { at: line < end ? line : -1, end }
  })
  if (last < 0) return false
  if (silent) return true
  const token = state.push('formula', '', 0)
  token.content = state
    .getLines(start, last + 1, state.blkIndent, false)
    .trim()
    .slice(2, -2)
  token.markup = 'block'
  token.map = [start, last + 1]
  state.line = last + 1
  return true
}
md.block.ruler.before('fence', 'formula', formulaLines, { alt: ['paragraph', 'reference', 'blockquote', 'list'] })

/** Reads a text into its blocks. */
export function parseMarkdown(text: string): Block[] {
  const lines = text.split('\n')
  const env = {}
  // Lists can be long: each item is a block of its own, in a list of its own that goes on with the number.
  const tokens = md.parse(text, env).filter(({ level, type }) => level > 0 || !type.includes('_list_'))
  const isItem = ({ level, type }: Token) => level === 1 && type === 'list_item_open'
  const starts = tokens.flatMap((token, at) => ((token.level === 0 && token.nesting >= 0) || isItem(token) ? [at] : []))
  return starts.map((at, n) => {
    const token = tokens[at]!
    const next = starts[n + 1]
    const from = n === 0 ? 0 : token.map![0]
    const to = next === undefined ? lines.length : tokens[next]!.map![0]
    const source = lines.slice(from, to).join('\n') + (next === undefined ? '' : '\n')
    return { source, tokens: tokens.slice(at, next), item: isItem(token) ? { number: token.info } : undefined }
  })
}

/**
 * Reads a text that has grown since it was read into `blocks`. Its last line is still on the way and can change what
 * the block above it is; whatever stands before these two is kept as it was.
 */
export function continueMarkdown(blocks: Block[], text: string): Block[] {
  const settled = blocks.slice(0, -2)
  const length = settled.reduce((sum, { source }) => sum + source.length, 0)
  return text.startsWith(settled.map(({ source }) => source).join(''))
    ? [...settled, ...parseMarkdown(mend(text.slice(length)))]
    : parseMarkdown(mend(text))
}

/** Leaves out or closes what has been begun at the end of a growing text, so that no bare marks flash up. */
function mend(text: string): string {
  const count = (mark: string | RegExp) => text.split(mark).length - 1
  if (count(/^ *(?:```|~~~)/m) % 2) return text
  if (count('$$') % 2) text = text.slice(0, text.lastIndexOf('$$'))
  for (const [open, close] of [
    ['\\[', '\\]'],
    ['\\(', '\\)'],
  ] as const)
    if (text.lastIndexOf(open) > text.lastIndexOf(close)) text = text.slice(0, text.lastIndexOf(open))

  const lines = text.trimEnd().split('\n')
  let last = lines.pop()!
  // A list, a heading or a rule without words yet, and the head of a table before its rule
  if (/^(?:[-=#*+|:`~\s]*|\$|\d+[.)]?)$/.test(last.replace(/^[\s>]+/, ''))) last = lines.pop() ?? ''
  if (last.startsWith('|') && !lines.at(-1)?.startsWith('|')) last = ''

  last = withoutLink(last).replace(/(?<![*`])[*`]+$/, '')
  if (last.split('`').length % 2 === 0) last += '`'
  if (last.split('**').length % 2 === 0) last += '**'
  return [...lines, last].join('\n')
}

/** Of a link that has been begun at the end of a line only the words, of a source or a picture nothing. */
function withoutLink(line: string): string {
  const source = line.lastIndexOf('[')
  if (/^\[(c|ci|cit[^\]]*)?$/.test(line.slice(source))) line = line.slice(0, source)
  // The words of a link hold no "]": it begins behind the last one, or behind the one before when its address is on the way.
  const close = line.lastIndexOf(']')
  const isOn = close > 0 && /^(\([^)]*)?$/.test(line.slice(close + 1))
  const open = line.indexOf('[', (isOn ? line.lastIndexOf(']', close - 1) : close) + 1)
  if (open < 0) return line
  return line[open - 1] === '!'
    ? line.slice(0, open - 1)
    : line.slice(0, open) + line.slice(open + 1, isOn ? close : undefined)
}
