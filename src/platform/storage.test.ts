import { beforeEach, expect, test, vi } from 'vitest'

/** What lies in the browser, and in each of its windows; it can be full or switched off. */
class Texts extends Map<string, string> {
  state?: 'full' | 'off'
  getItem(key: string) {
    if (this.state === 'off') throw new Error('SecurityError')
    return this.get(key) ?? null
  }
  setItem(key: string, value: string) {
    if (this.state) throw new Error('QuotaExceededError')
    this.set(key, value)
  }
  removeItem(key: string) {
    if (this.state === 'off') throw new Error('SecurityError')
    this.delete(key)
  }
}
let shared: Texts
beforeEach(() => void vi.stubGlobal('localStorage', (shared = new Texts())))

/** A page in a window; with the texts of an earlier one that window has been loaded anew. */
async function page(own = new Texts()) {
  vi.resetModules()
  const { windowStorage, storage } = await import('./storage')
  const inside = <T>(run: () => T): T => {
    vi.stubGlobal('sessionStorage', own)
    return run()
  }
  return {
    own,
    storage,
    get: (key: string) => inside(() => windowStorage.get(key)),
    set: (key: string, value: string) => inside(() => windowStorage.set(key, value)),
    remove: (key: string) => inside(() => windowStorage.remove(key)),
    clear: () => inside(() => windowStorage.clear()),
  }
}

test('a window finds its own texts, also when its page is loaded anew, and one without any finds the last', async () => {
  const [first, second] = [await page(), await page()]
  first.set('order', 'first')
  second.set('order', 'second')
  const again = await page(first.own)
  const third = await page()
  expect([again, second, third].map(({ get }) => get('order'))).toEqual(['first', 'second', 'second'])
  expect(shared.get('order')).toBe('second')

  again.remove('order') // the other window's stays
  expect([again.get('order'), second.get('order')]).toEqual(['second', 'second'])
  third.remove('order')
  expect([third.get('order'), second.get('order')]).toEqual(['', 'second'])

  third.clear() // somebody else uses the browser now
  second.clear()
  expect([second.get('order'), shared.get('order')]).toEqual(['', undefined])
})

test.each(['full', 'off'] as const)('what a storage refuses that is %s is there as long as the page', async (state) => {
  const window = await page()
  window.set('order', 'former')
  window.storage.set('userkey', 'former')
  shared.state = window.own.state = state
  for (const [key, value] of Object.entries({ order: 'new', mail: 'new' })) {
    window.set(key, value)
    expect(window.get(key)).toBe(value)
  }
  window.storage.set('userkey', 'new')
  expect(window.storage.get('userkey')).toBe('new')
  expect(shared.get('userkey')).toBe('former') // its end would sign other windows out
  const again = await page(window.own)
  expect(again.get('order')).toBe('') // the former one meant something else
})
