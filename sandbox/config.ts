import type { Hono } from 'hono'
import meta from '../package.json' with { type: 'json' }

const SWITCHES =
  'yhk wdxx wdyhq lsmx gwc wdxj wddd shdz smrz wdgz tjcy wdxb sz sdxj spgl ysgl sxlb dpxq yqjfb xjxjxj'.split(' ')

/** Text files of the web host, and the app store's word on the newest version. */
export function config(app: Hono): void {
  app.get('/wandoujia/check/version', (c) => c.text(meta.version))
  app.get('/static/js/libs/app.js', (c) => {
    const record = {
      app_ver_data: { version: meta.version },
      app_btn_data: { ...Object.fromEntries(SWITCHES.map((key) => [key, '1'])), str: '功能升级中，敬请期待' },
      tk_email_yj: '0.5',
      tk_email_xj: '0.2',
      hideSearchChart: '0',
      app_wh: 'aa',
    }
    return c.text(`var app_config = ${JSON.stringify(record)}`)
  })
  app.get('/static/js/libs/forbiddenWord.js', (c) =>
    c.text('var forbiddenWord = ["假货","高仿","走私","翻新冒充原装"]'),
  )
}
