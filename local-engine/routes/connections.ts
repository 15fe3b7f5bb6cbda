/*
 * Answers with the connected services that `describeConnections` reports for the caller's
 * workspace.
 */
import { Hono } from 'hono';
import type { ApiEnv } from '../context';
import { describeConnections } from '../integrations/settings/connections';

export const connections = new Hono<ApiEnv>().get('/connectors/connected', (c) =>
  c.json({ services: describeConnections(c.var.workspace) }),
);
