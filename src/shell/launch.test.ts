import { expect, test } from 'vitest'
import { compareVersions } from './launch'

test.each([
  ['4.10.0', '4.9.9', 1],
  ['4.7', '4.7.0', 0],
  ['4.7.72', '4.7.73', -1],
  ['4.x.1', '4.0.1', 0],
] as const)('comparing version %s with %s gives %i', (a, b, result) => expect(compareVersions(a, b)).toBe(result))
