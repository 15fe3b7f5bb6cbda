/*
 * Sends the requests that list, switch and add the skills of one bot. Reading and switching can be
 * narrowed to a thread, which then travels in the query string. The writes return the response as
 * it came, so a caller that wants a normalized list has to use `getSkills` afterwards.
 */
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { normalizeSkillBurgers, normalizeSkills } from '../records/workspaceSkills';
import type { Skill, SkillBurger } from '../records/workspaceTypes';
import { botPath } from './botPath';

/**
 * A missing, null or empty thread id gives an empty string, so the path stays without a query.
 */
const threadQuery = (threadId?: string | null) =>
  threadId ? `?threadId=${encodeURIComponent(threadId)}` : '';

export const getSkills = (
  client: RequestCore,
  botId: string,
  threadId?: string | null,
): Promise<Skill[]> =>
  client.request(`${botPath(botId)}/skills${threadQuery(threadId)}`, {}, normalizeSkills);

/**
 * An empty or null thread id becomes undefined in the body, in line with the query, which leaves
 * it out in the same cases.
 */
export const setSkillEnabled = (
  client: RequestCore,
  botId: string,
  skillName: string,
  isEnabled: boolean,
  threadId?: string | null,
): Promise<unknown> =>
  client.request(
    `${botPath(botId)}/skills/${encodeURIComponent(skillName)}${threadQuery(threadId)}`,
    jsonInit('PATCH', { enabled: isEnabled, threadId: threadId || undefined }),
  );

/**
 * Posts to the same address as `addSkillSource`. The fields of the body tell the two apart.
 */
export const addSkillText = (
  client: RequestCore,
  botId: string,
  name: string,
  text: string,
): Promise<unknown> => client.request(`${botPath(botId)}/skills`, jsonInit('POST', { name, text }));

export const addSkillSource = (
  client: RequestCore,
  botId: string,
  source: string,
): Promise<unknown> => client.request(`${botPath(botId)}/skills`, jsonInit('POST', { source }));

export const getSkillBurgers = (client: RequestCore): Promise<SkillBurger[]> =>
  client.request('/api/skill-burgers', {}, normalizeSkillBurgers);
