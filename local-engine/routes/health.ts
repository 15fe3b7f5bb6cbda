import { Hono } from 'hono';
import type { ApiEnv } from '../context';

/** What a phone asks a server before anybody is signed in there. */
export const health = new Hono<ApiEnv>()
  .get('/health', (c) => c.json({ ok: true }))
  .get('/brand', (c) => c.json({ brand: { name: 'Tolva' } }));
