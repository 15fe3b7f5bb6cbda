/*
 * Manages the skills of single bots and the library of skills that bots can share. A bot's own
 * skills are added with text from the request or fetched from a source, while library skills are
 * assigned to a bot by name. Lists leave out the text of library skills, which a separate route
 * returns one skill at a time.
 */
import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { fetchSkill } from '../integrations/skillSource';
import { addSkill, listSkills, requireSkill, setSkillEnabled } from '../workspaces/skills/skills';
import {
  assignSkills,
  type LibrarySkill,
  listAssignedSkills,
  listLibrarySkills,
  requireLibrarySkill,
  requireLibrarySkills,
  setLibrarySkillEnabled,
} from '../workspaces/skills/skillsLibrary';

/**
 * Applies to text sent in a request. A skill fetched from a source does not pass this check here.
 */
const MAX_TEXT_LENGTH = 256 * 1024;

/**
 * Removes the text by destructuring, so a field added to LibrarySkill later will appear in the
 * lists by itself.
 */
const withoutText = ({ text: _, ...skill }: LibrarySkill) => skill;

export const skills = new Hono<ApiEnv>()
  .get('/bots/:botId/skills', (c) => {
    const w = c.var.workspace;
    const { botId } = c.req.param();
    // Uses listLibrarySkills, which gives an empty list when the library is switched off. The
    // /skills-library route uses requireLibrarySkills instead and answers 404 in that case, so the
    // two are not interchangeable.
    return c.json({
      ...listSkills(w, botId),
      library: listLibrarySkills(w).map(withoutText),
      assignedSkills: listAssignedSkills(w, botId),
    });
  })
  .post('/bots/:botId/skills', async (c) => {
    const input = await readInput(c);
    const source = input.optionalText('source', { max: 2000 })?.trim();
    // A source takes precedence: `name` and `text` are then not even read, and the name comes from
    // the fetched skill. A source that is empty after trimming counts as absent.
    const skill = source
      ? await fetchSkill(c.var.workspace, source)
      : {
          name: input.text('name', { max: 120 }).trim(),
          text: input.text('text', { max: MAX_TEXT_LENGTH }),
        };
    addSkill(c.var.workspace, c.req.param('botId'), skill);
    return c.json({ ok: true, name: skill.name }, 201);
  })
  .get('/bots/:botId/skills/:name', (c) => {
    const { botId, name } = c.req.param();
    return c.json({ name, text: requireSkill(c.var.workspace, botId, name).text });
  })
  .patch('/bots/:botId/skills/:name', async (c) => {
    const { botId, name } = c.req.param();
    const enabled = (await readInput(c)).flag('enabled');
    setSkillEnabled(c.var.workspace, botId, name, enabled);
    return c.json({ ok: true, enabled });
  })
  .post('/bots/:botId/skill-template', async (c) => {
    const input = await readInput(c);
    // The description is read from the text itself, so the separate field of the request is
    // ignored.
    const skill = {
      name: input.text('name', { max: 120 }).trim(),
      text: input.text('text', { max: MAX_TEXT_LENGTH }),
      source: input.optionalText('source'),
      isEnabled: input.optionalFlag('enabled'),
    };
    // isEnabled is undefined if the request leaves it out, so the default is up to addSkill.
    addSkill(c.var.workspace, c.req.param('botId'), skill);
    return c.json({ installed: true, name: skill.name }, 201);
  })
  .put('/bots/:botId/skills-library', async (c) => {
    const names = (await readInput(c)).texts('skills');
    // Returns the names that were really assigned and not those requested, because duplicates and
    // unknown names are left out.
    const given = assignSkills(c.var.workspace, c.req.param('botId'), names);
    return c.json({ ok: true, assignedSkills: given });
  })
  .get('/skills-library', (c) =>
    c.json({ skills: requireLibrarySkills(c.var.workspace).map(withoutText) }),
  )
  .get('/skills-library/:name', (c) => {
    const { name, text } = requireLibrarySkill(c.var.workspace, c.req.param('name'));
    return c.json({ name, text });
  })
  .patch('/skills-library/:name', async (c) => {
    const enabled = (await readInput(c)).flag('enabled');
    // No bot is passed, so the switch applies to the library skill in the whole workspace, unlike
    // the one for a bot's own skill.
    setLibrarySkillEnabled(c.var.workspace, c.req.param('name'), enabled);
    return c.json({ ok: true, enabled });
  });
