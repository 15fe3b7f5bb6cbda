import { Hono } from 'hono';
import type { ApiEnv } from '../context';
import { SANDBOX_HOST } from '../http/guard';
import { readInput } from '../http/input';
import { hasFeature } from '../workspace/config';
import { listOpenPages } from '../workspace/shares';
import { listAllSkills } from '../workspace/skills';
import { exportTeam } from '../workspace/team';
import { describeTeamMap } from '../workspace/teamMap';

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
