/*
 * Checks which part a question is taken to mean: one that it names, one from the previous answer,
 * or none.
 */
import { expect, test } from 'vitest'
import { market } from '../world/market'
import { World } from '../world/world'
import { aboutPart } from './parts'

test.each([
  ['LM358 有哪些国产替代', [], 'LM358M/TR'],
  ['w25q64 哪家有现货？', ['LM358DR'], 'W25Q64JVSSIQ'],
  ['有没有国产的替代料？', ['TPS5430DDAR'], 'TPS5430DDAR'],
  ['现在多少钱？', ['LM358DR'], 'LM358DR'],
  ['今天天气怎么样', ['LM358DR'], undefined],
  ['怎么开店？要多少钱？', ['LM358DR'], undefined],
  ['XYZ9000 多少钱', ['LM358DR'], undefined],
])(
  'the question "%s" after an answer about %j gets an answer about %s (undefined: no answer)',
  (question, before, part) => {
    // The reply is searched as JSON, so the part number may stand in its text, codes or products.
    const reply = aboutPart(question, before, market(new World()))
    if (part) expect(JSON.stringify(reply)).toContain(part)
    else expect(reply).toBeUndefined()
  },
)
