import type { Answer } from '../../shell/server'

/**
 * Once an answer has got lost, what it told of can have come about all the same. Then `look` says so, and the refusal of a
 * second try is none.
 */
export function afterLoss(look: () => Promise<boolean>): (answer: Answer | undefined) => Promise<boolean> {
  let lost = false
  return async (answer) => {
    lost ||= !answer
    return lost && answer?.res !== 's' && (await look())
  }
}
