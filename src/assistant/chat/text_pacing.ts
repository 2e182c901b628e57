import type { AnswerEvent } from './records'
import { isEventShown } from './run'

/**
 * Answers arrive in gusts. They are handed on evenly: each step gives a share of what waits, so that the text grows
 * without a stop while the next gust is under way, and never falls far behind.
 */
const LAG = 500
const LEAST = 2

/** Only what is shown grows. The finds of a tool can be long, but come as one. */
const textOf = (piece: AnswerEvent) =>
  (isEventShown(piece) && (piece.content || piece.metadata?.reasoning_content)) || ''
const sizeOf = (piece: AnswerEvent) => textOf(piece).length || 1

/** Takes the next pieces from the queue, as many as are due after `ms`. The last one may be cut in two. */
export function takeDuePieces(queue: AnswerEvent[], ms: number): AnswerEvent[] {
  const waiting = queue.reduce((sum, piece) => sum + sizeOf(piece), 0)
  let left = Math.max(LEAST, Math.ceil((waiting * ms) / LAG))
  const pieces: AnswerEvent[] = []
  while (queue.length && left > 0) {
    const piece = queue.shift()!
    const [first, rest] = cut(piece, left)
    pieces.push(first)
    if (rest) queue.unshift(rest)
    left -= sizeOf(first)
  }
  return pieces
}

/** Pieces of one message are joined by their text, so a long one can come as two. Its other fields go with the second. */
function cut(piece: AnswerEvent, most: number): [AnswerEvent, AnswerEvent?] {
  const text = textOf(piece)
  // Never through the middle of a character that takes two places.
  const at = /[\ud800-\udbff]/.test(text[most - 1] ?? '') ? most + 1 : most
  if (text.length <= at) return [piece]

  const { id, event_type, category, metadata } = piece
  const first = { id, event_type, category }
  const [head, tail] = [text.slice(0, at), text.slice(at)]
  return piece.content
    ? [
        { ...first, content: head },
        { ...piece, content: tail },
      ]
    : [
        { ...first, metadata: { reasoning_content: head } },
        { ...piece, metadata: { ...metadata, reasoning_content: tail } },
      ]
}
