/*
 * Answers under `/api` who is signed in and which AI agents can be asked, from the fixed list
 * `agents`. The routes are collected on a separate Hono app, which is also passed to `beans` and
 * is mounted last.
 */
import { Hono } from 'hono'
import type { Agent } from '../src/assistant/records'
import { beans } from './beans'
import { ok, type World } from './world'

/** The AI service. */
export function assistant(app: Hono, world: World): void {
  const ai = new Hono()

  ai.get('/get/user', (c) => {
    const person = world.who(c)
    return c.json(person ? { user: person.user } : {})
  })

  // The service's own base ends in "/api" already; some callers add it once more.
  for (const base of ['', '/api']) {
    ai.get(`${base}/agent/list`, (c) => ok(c, { code: 200, data: agents }))
    ai.get(`${base}/get/all`, (c) => c.json(agents))
  }

  beans(ai, world)

  // Hono copies the routes that `ai` has at this moment, so a route added to `ai` after this call
  // would not be reachable.
  app.route('/api', ai)
}

const agents: Agent[] = [
  {
    id: '1',
    agent_id: 'Dravik4.5',
    name: 'Dravik4.5 专家',
    icon: '/app/ai/dravik.png',
    description: 'IC选型、国产替代、BOM生成、接口及驱动开发、应用方案',
    remark: 'IC选型、国产替代、BOM生成、接口及驱动开发、应用方案',
    cost: 8,
  },
  {
    id: '2',
    agent_id: 'Morvane-price',
    name: 'Morvane 价格专家',
    icon: '/app/ai/morvane.png',
    description: '现货报价、价格走势、批量采购成本',
    remark: '现货报价、价格走势、批量采购成本',
    cost: 8,
  },
  {
    id: '3',
    agent_id: 'Tesquil-select',
    name: 'Tesquil 选型专家',
    icon: '/app/ai/tesquil.png',
    description: '按参数选型、替代料对比、丝印识别',
    remark: '按参数选型、替代料对比、丝印识别',
    cost: 16,
  },
]
