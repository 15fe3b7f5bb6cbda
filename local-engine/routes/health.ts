import { Hono } from 'hono';
import type { ApiEnv } from '../context';

/** Routes that a phone app calls before anybody is signed in. */
export const health = new Hono<ApiEnv>()
  .get('/health', (c) => c.json({ ok: true }))
  .get('/brand', (c) => c.json({ brand: { name: 'Tolva' } }));
