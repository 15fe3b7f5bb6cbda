/*
 * Lists and saves the model groups of a workspace; the same POST creates a group or replaces the
 * one with that id, and `readModelGroup` processes the body before anything is stored.
 */
import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { listModelGroups, readModelGroup, saveModelGroup } from '../workspaces/bots/modelGroups';

export const modelGroups = new Hono<ApiEnv>()
  .get('/tolva-model-groups', (c) => c.json({ groups: listModelGroups(c.var.workspace) }))
  .post('/tolva-model-groups', async (c) => {
    saveModelGroup(c.var.workspace, readModelGroup(await readInput(c)));
    return c.json({ ok: true });
  });
