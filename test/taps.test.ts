import { expect, test } from 'vitest'
import { usePhone } from './phone'

const phone = usePhone()

/** In the page: puts another button behind this one, and makes this one fade or slide away for half a second. */
function uncover(it: HTMLElement, how: string): void {
  it.className = `van-popup ${how}-leave-active`
  it.insertAdjacentHTML('beforebegin', '<button>下一步</button>')
  setTimeout(() => it.remove(), 500)
}

/** Columns: what the second tap hits, the change of the tapped button, ms until the second tap, whether it counts. */
const SECOND_TAPS: [
  situation: string,
  replace: (it: HTMLElement, how: string) => void,
  ms: number,
  counts: boolean,
  how?: string,
][] = [
  ['on the same button', () => {}, 50, true],
  ['on another button', (it) => (it.outerHTML = '<button>删除</button>'), 600, false],
  ['on another button, after time to read it', (it) => (it.outerHTML = '<button>删除</button>'), 750, true],
  ['on the same button with a new text', (it) => (it.textContent = '取消订单'), 600, false],
  ['on the same button with a new number', (it) => (it.textContent = '提交 2'), 50, true],
  ['on the same button, which has just been disabled', (it) => it.setAttribute('aria-disabled', 'true'), 600, false],
  ['on a new field', (it) => (it.outerHTML = '<input />'), 300, false],
  ['on a new field, after time to see it', (it) => (it.outerHTML = '<input />'), 450, true],
  [
    'on a choice field, after time to see it',
    (it) => (it.outerHTML = '<button class="field">分类</button>'),
    450,
    true,
  ],
  ['on a checkbox, which a tap can undo', (it) => (it.outerHTML = '<button role="checkbox">全选</button>'), 50, true],
  ['on a button under a fading dialog', uncover, 750, true, 'van-fade'],
  ['on a button under a sliding sheet', uncover, 750, false, 'van-popup-slide-bottom'],
  ['on a screen that is closing', (it) => it.parentElement!.classList.add('screen-leave-active'), 900, false],
]

test('a second tap in the same place counts only if the user had time to see the control that is there now', async () => {
  const page = await phone.open('')
  await page.clock.install()
  await page.clock.pauseAt(Date.now() + 60_000)
  await page.evaluate(() => {
    const stage = document.body.appendChild(document.createElement('div'))
    stage.id = 'stage'
    stage.style.cssText = 'position: fixed; inset: 0; z-index: 9999'
    document.head.append(document.createElement('style'))
    document.head.lastElementChild!.textContent = '#stage * { position: absolute; inset: 200px 100px 500px }'
  })
  const taps = () => page.evaluate(() => Number(document.querySelector<HTMLElement>('#stage')!.dataset.taps))
  const begin = () =>
    page.evaluate(() => {
      const stage = document.querySelector<HTMLElement>('#stage')!
      stage.className = ''
      stage.innerHTML = '<button>提交 1</button>'
      stage.dataset.taps = '0'
      stage.onclick = () => (stage.dataset.taps = String(Number(stage.dataset.taps) + 1))
    })
  const tap = (dx = 0) => page.touchscreen.tap(180 + dx, 250)

  const counted: Record<string, boolean> = {}
  for (const [situation, replace, ms, , how] of SECOND_TAPS) {
    await begin()
    await page.clock.runFor(11_000) // so long that earlier taps no longer matter
    await tap()
    await page.clock.runFor(2_000) // as if a response took two seconds
    await page.locator('#stage > *').evaluate(replace as (it: Element, how?: string) => void, how)
    await page.clock.runFor(ms)
    await tap(29)
    counted[situation] = (await taps()) === 2
  }
  expect(counted).toEqual(Object.fromEntries(SECOND_TAPS.map(([situation, , , counts]) => [situation, counts])))

  // While the user taps the same place quickly, a new button there ignores all taps. After a pause, it accepts one.
  await begin()
  await page.clock.runFor(11_000)
  await tap()
  await page.locator('#stage > *').evaluate((it) => (it.outerHTML = '<button>删除</button>'))
  for (const pause of [300, 300, 300, 300, 450]) {
    expect(await taps()).toBe(1)
    await page.clock.runFor(pause)
    await tap()
  }
  expect(await taps()).toBe(2)

  // A new button accepts a tap at once if the tap is elsewhere, comes from the keyboard, or follows a scroll.
  const attempts: (() => Promise<unknown>)[] = [
    () => tap(31),
    () => page.locator('#stage > *').press('Enter'),
    () => page.mouse.wheel(0, 10).then(() => tap()),
  ]
  for (const attempt of attempts) {
    await begin()
    await page.clock.runFor(11_000)
    await tap()
    await page.locator('#stage > *').evaluate((it) => (it.outerHTML = '<button>删除</button>'))
    await attempt()
    await expect.poll(taps).toBe(2)
  }
})

/** Columns: the control that the user wants to tap, what has replaced it, how many ms ago, whether the tap counts. */
const ON_THEIR_WAY: [before: string, after: string, ms: number, counts: boolean][] = [
  ['<button>确定</button>', '<button>同意退货</button>', 600, false],
  ['<button>确定</button>', '<button>同意退货</button>', 800, true],
  ['<button>确定</button>', '<button role="checkbox">可以取消</button>', 50, true],
  ['<p>加载中</p>', '<button>确定</button>', 50, true],
  ['<button disabled>缴纳保证金</button>', '<button>点击报价</button>', 50, true],
]

test("a tap doesn't press a button that has just replaced another one without the user's doing", async () => {
  const page = await phone.open('')
  // Waits until the app has started. Otherwise, its changes of the page would count as caused by the user.
  await page.waitForLoadState('networkidle')
  await page.clock.install()
  await page.clock.pauseAt(Date.now() + 60_000)
  await page.evaluate(() => {
    const stage = document.body.appendChild(document.createElement('div'))
    stage.style.cssText = 'position: fixed; inset: 0; z-index: 9999; display: grid; grid-template: 1fr 1fr / 1fr'
    stage.id = 'stage'
    stage.onclick = () => (stage.dataset.taps += '+')
  })
  const stage = page.locator('#stage')
  for (const [before, after, ms, counts] of ON_THEIR_WAY) {
    await stage.evaluate((it, html) => (it.innerHTML = `${html}<button>提交</button>`), before)
    await page.clock.runFor(11_000)
    await stage.evaluate((it, html) => {
      it.dataset.taps = ''
      it.firstElementChild!.outerHTML = html
    }, after)
    await page.clock.runFor(ms)
    await page.touchscreen.tap(180, 200)
    expect([after, ms, await stage.getAttribute('data-taps')]).toEqual([after, ms, counts ? '+' : ''])
    // The button below has not changed, so it accepts every tap.
    await page.touchscreen.tap(180, 600)
    expect(await stage.getAttribute('data-taps')).toBe(counts ? '++' : '+')
  }

  // A button that scrolling has moved there accepts taps at once, even if a countdown changes the page meanwhile.
  await stage.evaluate((it) => (it.innerHTML = '<button>确定</button><p>59秒</p>'))
  await page.clock.runFor(11_000)
  await stage.evaluate((it) => {
    it.dataset.taps = ''
    it.firstElementChild!.outerHTML = '<button>同意退货</button>'
    it.dispatchEvent(new Event('scroll'))
  })
  await page.clock.runFor(50)
  await stage.evaluate((it) => (it.lastElementChild!.textContent = '58秒'))
  await page.clock.runFor(300)
  await page.touchscreen.tap(180, 200)
  expect(await stage.getAttribute('data-taps')).toBe('+')
})
