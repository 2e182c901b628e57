/*
 * Exports a route function that adds nothing to the app.
 */
import type { Hono } from 'hono'
import type { World } from './world'

export function mall(_app: Hono, _world: World): void {}
