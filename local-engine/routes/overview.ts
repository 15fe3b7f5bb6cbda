import { Hono } from 'hono';
import type { ApiEnv } from '../context';
import { findBot } from '../workspace/bots';
import { describeQueues } from '../workspace/queue';
import { findThread } from '../workspace/threads';

export const overview = new Hono<ApiEnv>()
  .get('/connectors/connected', (c) => c.json({ services: {} }))
  .get('/team-map', (c) => {
    const w = c.var.workspace;
    const running = w.turns.ofAccount(w.accountId).map(({ id, botId, threadId, startedAt }) => ({
      id,
      botId,
      threadId,
      at: startedAt,
      label: `${findBot(w, botId).settings.name}: ${findThread(w, threadId).title}`,
    }));
    const queued = Object.entries(describeQueues(w)).flatMap(([threadId, items]) => {
      const { botId, title } = findThread(w, threadId);
      return items.map((_, index) => ({
        id: `${threadId}:${index}`,
        botId,
        threadId,
        label: title,
      }));
    });
    return c.json({ running, queued, collaborations: [] });
  });
