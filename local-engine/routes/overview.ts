import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { exportTeam } from '../homes/bots/team';
import { describeTeamMap } from '../homes/bots/teamMap';
import { listOpenPages } from '../homes/files/shares';
import { homeOf } from '../homes/rooms';
import { hasFeature } from '../homes/settings/storedConfig';
import { listAllSkills } from '../homes/skills/skills';
import { isAdmin, listRooms } from '../rooms/people';
import { pageAddress } from './pageAddress';

export const overview = new Hono<ApiEnv>()
  .get('/connectors/connected', (c) => c.json({ services: {} }))
  .post('/teams/export', async (c) => {
    const input = await readInput(c);
    input.oneOf('format', ['backup']);
    return c.json(exportTeam(c.var.workspace, input.text('name')));
  })
  .get('/published-apps', (c) => {
    const { origin } = pageAddress(c);
    const w = c.var.workspace;
    const lookedAfter = listRooms(w).filter((room) => isAdmin(w, room));
    const apps = [w, ...lookedAfter.map((room) => homeOf(w, room))]
      .flatMap(listOpenPages)
      .map(({ id, title, createdAt }) => ({
        id,
        name: title,
        url: `${origin}/s/${id}`,
        updatedAt: createdAt,
      }));
    return c.json({ apps });
  })
  .get('/skill-burgers', (c) => {
    const w = c.var.workspace;
    return c.json({ skills: hasFeature(w, 'skillBurger') ? listAllSkills(w) : [] });
  })
  .get('/team-map', (c) => c.json(describeTeamMap(c.var.workspace)));
