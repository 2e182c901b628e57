import MarkdownIt, { type StateBlock, type StateInline, type Token } from 'markdown-it'

/** A block of a markdown text (a paragraph, a table, a list item …): its source and its parsed tokens. */
export interface Block {
  source: string
  tokens: Token[]
  /** Set only for list items. `number` is empty if the list isn't numbered. */
  item?: { number: string }
}

const md = new MarkdownIt({ breaks: true, linkify: true })
md.linkify.set({ fuzzyLink: false, fuzzyEmail: false })
md.validateLink = (url) => /^(https?:\/\/|data:image\/)/i.test(url)

// By the markdown standard, the bold text in **注意：**请看 isn't closed: after punctuation, "**" needs a space behind it.
// Chinese has no spaces between words, so this rule is dropped beside Chinese characters.
const CHINESE = /[“”‘’…—\u2e80-\u9fff\uff00-\uffef]/
md.inline.State = class extends md.inline.State {
  override scanDelims(start: number, canSplitWord: boolean) {
    const found = super.scanDelims(start, canSplitWord)
    const [before = ' ', after = ' '] = [this.src[start - 1], this.src[start + found.length]]
    if (!canSplitWord || !CHINESE.test(before + after)) return found
    return { ...found, can_open: /\S/.test(after), can_close: /\S/.test(before) }
  }
}

/**
 * Ranges of a text in which an opening mark, such as "\(", has no closing mark. Without this cache, each opening mark
 * would search the rest of the text again, and the time would grow with the square of the length.
 */
const unclosedRanges = new WeakMap<object, Record<string, [from: number, to: number]>>()

/**
 * Returns the position of a closing mark, or -1 if there is none. `find` does the search. Its result is the position
 * (`at`) and the end of the searched range (`end`). A range without the mark isn't searched again.
 */
function findClosing(state: object, mark: string, from: number, find: () => { at: number; end: number }): number {
  const known = unclosedRanges.get(state) ?? {}
  const [start, stop] = known[mark] ?? [0, 0]
  if (start <= from && from < stop) return -1
  const { at, end } = find()
  if (at < 0) unclosedRanges.set(state, { ...known, [mark]: [from, end] })
  return at
}

/** Matches formulas: $x$ within a line, $$x$$ on a line of its own. Prices such as $5 don't match. */
const DOLLARS = /\$\$([^$]+)\$\$|\$((?:\\.|[^\\$\s])(?:[^$\n]*[^\\$\s])?)\$(?!\d)/y

/** Other marks of formulas: \(x\) within a line, \[x\] on a line of its own. */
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
  const at = findClosing(state, open, pos, () => {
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

/** Parses a formula that spans several lines. Otherwise, a line such as "- 2" in it would become a list item. */
function blockFormula(state: StateBlock, start: number, end: number, silent: boolean): boolean {
  const textOf = (line: number) => state.src.slice(state.bMarks[line]! + state.tShift[line]!, state.eMarks[line]).trim()
  const open = textOf(start).slice(0, 2)
  const close = { $$: '$$', '\\[': '\\]' }[open]
  if (!close || textOf(start).includes(close, 2)) return false
  const last = findClosing(state, open, start, () => {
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
md.block.ruler.before('fence', 'formula', blockFormula, { alt: ['paragraph', 'reference', 'blockquote', 'list'] })

export function parseMarkdown(text: string): Block[] {
  const lines = text.split('\n')
  const env = {}
  // Each list item becomes a block of its own, because lists can be long. `item.number` is its number in the list.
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
 * Parses a text that has grown since the last call. `blocks` is the result of that call. Only the last two blocks are
 * parsed again: the last line was unfinished, and can still change the block above it.
 */
export function continueMarkdown(blocks: Block[], text: string): Block[] {
  const settled = blocks.slice(0, -2)
  const length = settled.reduce((sum, { source }) => sum + source.length, 0)
  return text.startsWith(settled.map(({ source }) => source).join(''))
    ? [...settled, ...parseMarkdown(repairEnd(text.slice(length)))]
    : parseMarkdown(repairEnd(text))
}

/** Closes or removes unfinished markdown at the end of a growing text. Otherwise "**" would be visible for a moment. */
function repairEnd(text: string): string {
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
  // Drops the last line if it has only markdown marks so far, such as "- ", or if it is the first row of a table.
  if (/^(?:[-=#*+|:`~\s]*|\$|\d+[.)]?)$/.test(last.replace(/^[\s>]+/, ''))) last = lines.pop() ?? ''
  if (last.startsWith('|') && !lines.at(-1)?.startsWith('|')) last = ''

  last = withoutUnfinishedLink(last).replace(/(^|[^*`])[*`]+$/, '$1')
  if (last.split('`').length % 2 === 0) last += '`'
  if (last.split('**').length % 2 === 0) last += '**'
  return [...lines, last].join('\n')
}

/** Reduces an unfinished link at the end of a line to its text. Removes an unfinished picture or citation mark. */
function withoutUnfinishedLink(line: string): string {
  const citation = line.lastIndexOf('[')
  if (/^\[(c|ci|cit[^\]]*)?$/.test(line.slice(citation))) line = line.slice(0, citation)
  // Finds the "[" of an unfinished link, such as "[text" or "[text](http". Link text contains no "]", so this is the
  // first "[" after the last "]" that isn't part of the link.
  const close = line.lastIndexOf(']')
  const isTextClosed = close > 0 && /^(\([^)]*)?$/.test(line.slice(close + 1))
  const open = line.indexOf('[', (isTextClosed ? line.lastIndexOf(']', close - 1) : close) + 1)
  if (open < 0) return line
  return line[open - 1] === '!'
    ? line.slice(0, open - 1)
    : line.slice(0, open) + line.slice(open + 1, isTextClosed ? close : undefined)
}
