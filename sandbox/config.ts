import type { Hono } from 'hono'
import meta from '../package.json' with { type: 'json' }

const FEATURE_SWITCHES =
  'yhk wdxx wdyhq lsmx gwc wdxj wddd shdz smrz wdgz tjcy wdxb sz sdxj spgl ysgl sxlb dpxq yqjfb xjxjxj'.split(' ')

/** Web page that the app opens instead of an app store when it offers an update. */
const STORE = `<!doctype html>
<html lang="zh-CN">
  <meta name="viewport" content="width=device-width" />
  <title>Kalvo - 应用商店</title>
  <body style="display: grid; justify-items: center; gap: 12px; padding: 64px 24px; font: 16px/1.5 sans-serif">
    <img src="/kalvo.svg" alt="" width="80" />
    <b>Kalvo ${meta.version}</b>
    沙箱代替应用商店，这里没有可下载的版本
  </body>
</html>`

/** Serves the app's configuration files, its newest version number, and the page that stands in for the app store. */
export function configRoutes(app: Hono): void {
  app.get('/wandoujia/check/version', (c) => c.text(meta.version))
  app.get('/store', (c) => c.html(STORE))
  app.get('/static/js/libs/app.js', (c) => {
    const record = {
      app_ver_data: { version: meta.version },
      app_btn_data: { ...Object.fromEntries(FEATURE_SWITCHES.map((key) => [key, '1'])), str: '功能升级中，敬请期待' },
      tk_email_yj: '0.5',
      tk_email_xj: '0.05',
      hideSearchChart: '0',
      app_wh: 'aa',
    }
    return c.text(`var app_config = ${JSON.stringify(record)}`)
  })
  app.get('/static/js/libs/forbiddenWord.js', (c) =>
    c.text('var forbiddenWord = ["假货","高仿","走私","翻新冒充原装"]'),
  )
}
