import type { Hono } from 'hono'
import type { World } from './world'

export function personal(_app: Hono, _world: World): void {}
