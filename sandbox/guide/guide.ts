/*
 * Builds the start page of the sandbox from the current state of `world`, as one HTML document
 * with its styles inside. The people in `world` become the first list of links, and the groups
 * from `guideLinksOf` become the sections below it. Both go through `appLink`, which names the
 * browser tab after the user, so links for the same user reuse one tab.
 */
import { readFile } from 'node:fs/promises'
import { html, raw } from 'hono/html'
import type { Person, World } from '../world/world'
import { type GuideLink, guideLinksOf } from './links'

/**
 * Follows the design tokens in the same style element and takes its colours, spacing and font from
 * their variables. The root size makes 1rem equal to 50px, so the logo's .8rem is 40px.
 */
const LOOK = `
  html { font-size: 50px; color-scheme: light; }
  * { box-sizing: border-box; margin: 0; }
  body { max-width: 1120px; margin: 0 auto; padding: var(--s-5) var(--s-3) 1.2rem; background: var(--page);
    color: var(--ink); font: var(--t-m)/1.5 var(--font); -webkit-font-smoothing: antialiased; }
  header { display: grid; grid-template-columns: auto 1fr; gap: var(--s-1) var(--s-3); align-items: center; }
  header img { width: .8rem; }
  header p { margin-top: .06rem; grid-column: 1 / -1; max-width: 12.8rem; color: var(--ink-2); text-wrap: pretty; }
  h1 { font-size: var(--t-2xl); font-weight: 600; line-height: 1.3; }
  h2 { margin: .64rem 0 var(--s-2); font-size: var(--t-l); font-weight: 600; }
  ul { display: grid; grid-template-columns: repeat(auto-fill, minmax(min(100%, 6.4rem), 1fr)); gap: var(--s-2);
    padding: 0; list-style: none; }
  a { display: grid; grid-template-columns: 1fr auto; align-content: start; gap: 0 var(--s-2); height: 100%;
    padding: .2rem var(--s-3); border-radius: var(--r-l); background: var(--card); color: inherit;
    text-decoration: none; }
  a:hover b, a:focus-visible b { color: var(--accent-ink); }
  b { font-weight: 600; }
  span { grid-column: 1 / -1; color: var(--ink-2); font-size: .26rem; }
  small { align-self: center; color: var(--ink-3); font-size: var(--t-s); font-variant-numeric: tabular-nums; }
  .new { border: 1px solid var(--accent); }
  .new b { color: var(--accent-ink); }
`

/** Renders a link that opens the app as a test user, in a browser tab of his own: testers can use several users side by side. */
const appLink = (as: string, route: string, name: string, aside: string, about: string) => html`
  <li>
    <a href="/?as=${as}${route && `#${route}`}" target="kalvo-${as}">
      <b>${name}</b>
      <small>${aside}</small>
      <span>${about}</span>
    </a>
  </li>
`

/** Returns the web page at `/sandbox`: links that open the app as each test user, and links to screens that no button leads to. */
export async function guidePage(world: World) {
  // The path is relative to the working directory, so the server must be started from the root of
  // the project. Each call reads the file again.
  const tokens = await readFile('src/look/tokens.css', 'utf8')
  // The page presents the buyer's passwords as those of every user, so the test users must share
  // them.
  const { password, pay_password } = world.person('buyer')
  // `||` also replaces an empty name. The entry for '' is set last, so links that open the app
  // signed out get their own label even if a person has an empty `as`.
  const names = new Map(world.people.map(({ as, user }) => [as, user.uname || '新用户'])).set('', '未登录')
  // A person with an empty `as` gives an empty string, so no link is shown for them.
  const personItem = ({ as, user, good }: Person) => as && appLink(as, '', names.get(as)!, user.uphone!, good!)
  // Here the aside is the user's name instead of a phone number. A user who is no longer in
  // `world.people` has no entry in `names` and is labelled as deregistered.
  const screenItem = ({ as, name, about, address }: GuideLink) =>
    appLink(as, address, name, names.get(as) ?? '已注销', about)

  // The `html` template escapes inserted values, hence `raw` for the CSS, where escaped quotes
  // would break rules. Nested templates and arrays of them are inserted as markup.
  return html`
    <!doctype html>
    <html lang="zh-CN">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width" />
        <link rel="icon" href="/kalvo.svg" />
        <title>试用 Kalvo</title>
        <style>
          ${raw(tokens + LOOK)}
        </style>
      </head>
      <body>
        <header>
          <img src="/kalvo.svg" alt="" />
          <h1>试用 Kalvo</h1>
          <p>
            沙箱代替平台的服务器：用户和公司都是虚构的，重新启动后一切复原。点击一个用户，就以他的身份打开应用。每个用户一个标签页，买卖双方可以同时在场。登录密码都是
            ${password}，支付密码都是 ${pay_password}。
          </p>
          <p>用户下面是应用里没有入口的页面，点击后以右侧的用户打开。</p>
        </header>

        <h2>用户</h2>
        <ul>
          <li>
            <a class="new" href="/" target="kalvo">
              <b>注册新用户</b>
              <span>从零开始经营一家公司。验证码和验证金显示在终端里</span>
            </a>
          </li>
          ${world.people.map(personItem)}
        </ul>
        ${Object.entries(guideLinksOf(world)).map(
          ([title, links]) => html`
            <h2>${title}</h2>
            <ul>
              ${links.map(screenItem)}
            </ul>
          `,
        )}
      </body>
    </html>
  `
}
