import { expect, test } from 'vitest'
import { registerScreens } from '../../screens'
import { routeOf } from '../../shell/registry'
import { SEARCH_KINDS } from './search_kinds'

test('every kind of search leads to a screen', () => {
  registerScreens()
  expect(Object.values(SEARCH_KINDS).filter(({ url }) => !routeOf(url))).toEqual([])
})
