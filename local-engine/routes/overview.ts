import { Hono } from 'hono';
import { SANDBOX_HOST } from '../base/http/guard';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { exportTeam } from '../homes/bots/team';
import { describeTeamMap } from '../homes/bots/teamMap';
import { listOpenPages } from '../homes/files/shares';
import { hasFeature } from '../homes/settings/storedConfig';
import { listAllSkills } from '../homes/skills/skills';

export const overview = new Hono<ApiEnv>()
  .get('/connectors/connected', (c) => c.json({ services: {} }))
  .post('/teams/export', async (c) => {
    const input = await readInput(c);
    input.oneOf('format', ['backup']);
    return c.json(exportTeam(c.var.workspace, input.text('name')));
  })
  .get('/published-apps', (c) => {
    const { port } = new URL(c.req.url);
    const apps = listOpenPages(c.var.workspace).map(({ id, title, createdAt }) => ({
      id,
      name: title,
      url: `http://${SANDBOX_HOST}:${port}/s/${id}`,
      updatedAt: createdAt,
    }));
    return c.json({ apps });
  })
  .get('/skill-burgers', (c) => {
    const w = c.var.workspace;
    return c.json({ skills: hasFeature(w, 'skillBurger') ? listAllSkills(w) : [] });
  })
  .get('/team-map', (c) => c.json(describeTeamMap(c.var.workspace)));
