import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { listModelGroups, saveModelGroup } from '../workspaces/bots/modelGroups';
import { readModelSelection } from '../workspaces/settings/settingsInput';

export const modelGroups = new Hono<ApiEnv>()
  .get('/tolva-model-groups', (c) => c.json({ groups: listModelGroups(c.var.workspace) }))
  .post('/tolva-model-groups', async (c) => {
    const input = await readInput(c);
    const selection = input.optionalRecord('modelSelection');
    saveModelGroup(c.var.workspace, {
      id: input.text('id', { max: 100 }),
      name: input.text('name', { max: 80 }).trim(),
      botIds: input.texts('botIds'),
      ...(selection && { modelSelection: readModelSelection(selection) }),
      fallback: input.records('fallback', 5).map(readModelSelection),
    });
    return c.json({ ok: true });
  });
