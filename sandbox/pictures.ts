import { readFileSync } from 'node:fs'
import type { Hono } from 'hono'

const mark = readFileSync(new URL('../public/kalvo.svg', import.meta.url), 'utf8')

/** The file host: every picture that the app asks for, drawn as a vector picture under the path it is asked for. */
export function pictures(app: Hono): void {
  app.get('/app/appImg/logoNew.png', (c) => c.body(mark, 200, { 'content-type': 'image/svg+xml' }))
}
