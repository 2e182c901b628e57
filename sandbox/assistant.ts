import type { Hono } from 'hono'
import type { World } from './world'

export function assistant(_app: Hono, _world: World): void {}
