import { Hono } from 'hono';
import type { ApiEnv } from '../context';
import { readInput } from '../http/input';
import { fetchSkill } from '../vendors/skillSource';
import { addSkill, findSkill, listSkills, switchSkill } from '../workspace/skills';

const MAX_TEXT = 200_000;

export const skills = new Hono<ApiEnv>()
  .get('/bots/:botId/skills', (c) => c.json(listSkills(c.var.workspace, c.req.param('botId'))))
  .post('/bots/:botId/skills', async (c) => {
    const input = await readInput(c);
    const source = input.optionalText('source', { max: 2000 })?.trim();
    const skill = source
      ? fetchSkill(source)
      : {
          name: input.text('name', { max: 120 }).trim(),
          text: input.text('text', { max: MAX_TEXT }),
        };
    addSkill(c.var.workspace, c.req.param('botId'), skill);
    return c.json({ ok: true, name: skill.name }, 201);
  })
  .get('/bots/:botId/skills/:name', (c) => {
    const { botId, name } = c.req.param();
    return c.json({ name, text: findSkill(c.var.workspace, botId, name).text });
  })
  .patch('/bots/:botId/skills/:name', async (c) => {
    const { botId, name } = c.req.param();
    const enabled = (await readInput(c)).flag('enabled');
    switchSkill(c.var.workspace, botId, name, enabled);
    return c.json({ ok: true, enabled });
  });
