import type { AnswerEvent } from './records'
import { isEventShown } from './run'

/**
 * Answers arrive in bursts, but should grow evenly on screen. So each step shows only a part of the text that has
 * arrived, and the screen lags behind by about half a second.
 */
const LAG_MS = 500
const MIN_LENGTH = 2

/** Returns the visible text of a piece; "" for pieces that are never shown (tool results, for example). */
const visibleTextOf = (piece: AnswerEvent) =>
  (isEventShown(piece) && (piece.content || piece.metadata?.reasoning_content)) || ''
const sizeOf = (piece: AnswerEvent) => visibleTextOf(piece).length || 1

/**
 * Removes the pieces that are to be shown now from the queue, and returns them. `ms` is the time since the last call. A
 * long piece is split, and its rest stays in the queue.
 */
export function takeDuePieces(queue: AnswerEvent[], ms: number): AnswerEvent[] {
  const waiting = queue.reduce((sum, piece) => sum + sizeOf(piece), 0)
  let left = Math.max(MIN_LENGTH, Math.ceil((waiting * ms) / LAG_MS))
  const pieces: AnswerEvent[] = []
  while (queue.length && left > 0) {
    const piece = queue.shift()!
    const [first, rest] = splitPiece(piece, left)
    pieces.push(first)
    if (rest) queue.unshift(rest)
    left -= sizeOf(first)
  }
  return pieces
}

/** Splits a piece if its text is longer than `maxLength`. The second part gets all other data, such as tool calls. */
function splitPiece(piece: AnswerEvent, maxLength: number): [AnswerEvent, AnswerEvent?] {
  const text = visibleTextOf(piece)
  // Many emoji consist of two code units, which must not be separated.
  const at = /[\ud800-\udbff]/.test(text[maxLength - 1] ?? '') ? maxLength + 1 : maxLength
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
