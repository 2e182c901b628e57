import { beforeEach, expect, test, vi } from 'vitest'

/** Stands in for `localStorage` and `sessionStorage`, which can be full or disabled. */
class FakeStorage extends Map<string, string> {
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
let shared: FakeStorage
beforeEach(() => void vi.stubGlobal('localStorage', (shared = new FakeStorage())))

/** Loads the page in a new window. To reload the page of an existing window, pass that window's `sessionStorage`. */
async function page(own = new FakeStorage()) {
  vi.resetModules()
  const { windowStorage, storage } = await import('./storage')
  const inWindow = <T>(run: () => T): T => {
    vi.stubGlobal('sessionStorage', own)
    return run()
  }
  return {
    own,
    storage,
    get: (key: string) => inWindow(() => windowStorage.get(key)),
    set: (key: string, value: string) => inWindow(() => windowStorage.set(key, value)),
    remove: (key: string) => inWindow(() => windowStorage.remove(key)),
    clear: () => inWindow(() => windowStorage.clear()),
  }
}

test('a window keeps its own values after a reload, and a new window reads those that were set last', async () => {
  const [first, second] = [await page(), await page()]
  first.set('order', 'first')
  second.set('order', 'second')
  const reloaded = await page(first.own)
  const third = await page()
  expect([reloaded, second, third].map(({ get }) => get('order'))).toEqual(['first', 'second', 'second'])
  expect(shared.get('order')).toBe('second')

  reloaded.remove('order') // the value of the other window stays
  expect([reloaded.get('order'), second.get('order')]).toEqual(['second', 'second'])
  third.remove('order')
  expect([third.get('order'), second.get('order')]).toEqual(['', 'second'])

  third.clear() // another user signs in
  second.clear()
  expect([second.get('order'), shared.get('order')]).toEqual(['', undefined])
})

test.each(['full', 'off'] as const)(
  'if the storage is %s, new values are kept in memory until the page reloads',
  async (state) => {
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
    expect(shared.get('userkey')).toBe('former') // removing the stored key would sign out other windows
    const reloaded = await page(window.own)
    expect(reloaded.get('order')).toBe('') // after a reload, the outdated value must not come back
  },
)
