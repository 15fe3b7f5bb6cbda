import { Hono } from 'hono';
import type { ApiEnv } from '../context';

/** A phone app calls these before anybody is signed in. */
export const health = new Hono<ApiEnv>()
  .get('/health', (c) => c.json({ ok: true }))
  .get('/brand', (c) => c.json({ brand: { name: 'Tolva' } }));
