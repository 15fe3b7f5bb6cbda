/*
 * Answers four independent requests about the caller's workspace: a team export, the published
 * pages, the skills and the team map. Only the published pages reach further, into the rooms that
 * the caller administers.
 */
import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { IS_ADMIN, listRooms } from '../rooms/roomMembers';
import { exportTeam } from '../workspaces/bots/exportTeam';
import { describeTeamMap } from '../workspaces/bots/teamMap';
import { listActivePages } from '../workspaces/files/shares';
import { getRoomWorkspace } from '../workspaces/rooms';
import { hasFeature } from '../workspaces/settings/storedConfig';
import { listAllSkills } from '../workspaces/skills/skills';
import { getPageAddress } from './pageAddress';

export const overview = new Hono<ApiEnv>()
  .post('/teams/export', async (c) => {
    const input = await readInput(c);
    // The result is not used; the call is there to refuse any format but “backup”.
    input.oneOf('format', ['backup']);
    return c.json(exportTeam(c.var.workspace, input.text('name')));
  })
  .get('/published-apps', (c) => {
    // One origin serves all links: a page with the id “abc” gets that origin followed by “/s/abc”.
    // getPageAddress falls back to an address on this computer, so there is always an origin.
    const { origin } = getPageAddress(c);
    const w = c.var.workspace;
    const administered = listRooms(w, IS_ADMIN);
    const apps = [w, ...administered.map((room) => getRoomWorkspace(w, room))]
      .flatMap(listActivePages)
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
    // Without the feature the answer is an empty list and not an error.
    return c.json({ skills: hasFeature(w, 'skillBurger') ? listAllSkills(w) : [] });
  })
  .get('/team-map', (c) => c.json(describeTeamMap(c.var.workspace)));
