import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { addSkill, findSkill, listSkills, switchSkill } from '../homes/skills/skills';
import {
  findLibrarySkill,
  giveSkills,
  type LibrarySkill,
  listGiven,
  listLibrary,
  openLibrary,
  switchLibrarySkill,
} from '../homes/skills/skillsLibrary';
import { fetchSkill } from '../reach/skillSource';

const MAX_TEXT = 256 * 1024;

const withoutText = ({ text: _, ...skill }: LibrarySkill) => skill;

export const skills = new Hono<ApiEnv>()
  .get('/bots/:botId/skills', (c) => {
    const w = c.var.workspace;
    const { botId } = c.req.param();
    return c.json({
      ...listSkills(w, botId),
      library: listLibrary(w).map(withoutText),
      assignedSkills: listGiven(w, botId),
    });
  })
  .post('/bots/:botId/skills', async (c) => {
    const input = await readInput(c);
    const source = input.optionalText('source', { max: 2000 })?.trim();
    const skill = source
      ? await fetchSkill(c.var.workspace, source)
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
  })
  .post('/bots/:botId/skill-template', async (c) => {
    const input = await readInput(c);
    // The text describes itself, so the description that comes along is not needed.
    const skill = {
      name: input.text('name', { max: 120 }).trim(),
      text: input.text('text', { max: MAX_TEXT }),
      source: input.optionalText('source'),
      isEnabled: input.optionalFlag('enabled'),
    };
    addSkill(c.var.workspace, c.req.param('botId'), skill);
    return c.json({ installed: true, name: skill.name }, 201);
  })
  .put('/bots/:botId/skills-library', async (c) => {
    const names = (await readInput(c)).texts('skills');
    const given = giveSkills(c.var.workspace, c.req.param('botId'), names);
    return c.json({ ok: true, assignedSkills: given });
  })
  .get('/skills-library', (c) => c.json({ skills: openLibrary(c.var.workspace).map(withoutText) }))
  .get('/skills-library/:name', (c) => {
    const { name, text } = findLibrarySkill(c.var.workspace, c.req.param('name'));
    return c.json({ name, text });
  })
  .patch('/skills-library/:name', async (c) => {
    const enabled = (await readInput(c)).flag('enabled');
    switchLibrarySkill(c.var.workspace, c.req.param('name'), enabled);
    return c.json({ ok: true, enabled });
  });
