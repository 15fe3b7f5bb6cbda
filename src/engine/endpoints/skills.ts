import { type ApiResult, callApi, dedupeInFlight, jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { asRecord, asSentText, collect, nonEmptyText, type RawRecord } from '../records/coerce';
import { normalizeSkillBurgers, normalizeSkills } from '../records/workspaceSkills';
import type { Skill, SkillBurger } from '../records/workspaceTypes';
import { botPath } from './botPath';
import type { ApiClient } from './callFeatureApi';

const threadQuery = (threadId?: string | null) =>
  threadId ? `?threadId=${encodeURIComponent(threadId)}` : '';

export const getSkills = (
  client: RequestCore,
  botId: string,
  threadId?: string | null,
): Promise<Skill[]> =>
  client.request(`${botPath(botId)}/skills${threadQuery(threadId)}`, {}, normalizeSkills);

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

export interface SkillEntry {
  name: string;
  description: string;
  enabled: boolean;
  source: string;
  /** It comes from the library that all bots share. */
  shared: boolean;
}

export interface SkillListing {
  skills: SkillEntry[];
  library: SkillEntry[];
  /** The names of the library's skills that this bot was given. */
  assigned: string[];
}

export interface LibrarySkill {
  name: string;
  description: string;
  enabled: boolean;
  everyBot: boolean;
}

const libraryPath = '/api/skills-library';

const skillPath = (botId: string, name: string) =>
  `${botPath(botId)}/skills/${encodeURIComponent(name)}`;

const textOf = (body: RawRecord) => asSentText(body.text);

export function normalizeSkillEntry(value: unknown, isShared: boolean): SkillEntry | null {
  const entry = asRecord(value);
  const name = nonEmptyText(entry.name);
  if (name === null) return null;
  return {
    name,
    description: asSentText(entry.description),
    enabled: entry.enabled !== false,
    source: nonEmptyText(entry.source) ?? (isShared ? 'library' : 'bot'),
    shared: isShared,
  };
}

export const getBotSkills = (
  client: ApiClient,
  botId: string,
  threadId?: string,
): Promise<ApiResult<SkillListing>> => {
  const query = threadId ? `?threadId=${encodeURIComponent(threadId)}` : '';
  return callApi(client, `${botPath(botId)}/skills${query}`, {}, (body) => ({
    skills: collect(body.skills, (entry) => normalizeSkillEntry(entry, false)),
    library: collect(body.library, (entry) => normalizeSkillEntry(entry, true)),
    assigned: collect(
      body.assignedSkills,
      (entry) => nonEmptyText(entry) ?? nonEmptyText(asRecord(entry).name),
    ),
  }));
};

export const getBotSkillText = (
  client: ApiClient,
  botId: string,
  name: string,
): Promise<ApiResult<string>> => callApi(client, skillPath(botId, name), {}, textOf);

export const getSkillsLibrary = (client: ApiClient): Promise<ApiResult<LibrarySkill[]>> =>
  callApi(client, libraryPath, {}, (body) =>
    collect(body.skills ?? body.library, (value) => {
      const entry = normalizeSkillEntry(value, true);
      if (entry === null) return null;
      const { name, description, enabled } = entry;
      return { name, description, enabled, everyBot: asRecord(value).everyBot === true };
    }),
  );

export const getLibrarySkillText = (client: ApiClient, name: string): Promise<ApiResult<string>> =>
  callApi(client, `${libraryPath}/${encodeURIComponent(name)}`, {}, textOf);

export const setLibrarySkillEnabled = (
  client: ApiClient,
  name: string,
  isEnabled: boolean,
): Promise<ApiResult<RawRecord>> =>
  dedupeInFlight(`lib-en:${name}`, () =>
    callApi(
      client,
      `${libraryPath}/${encodeURIComponent(name)}`,
      jsonInit('PATCH', { enabled: isEnabled }),
      asRecord,
    ),
  );

/** Replaces the whole list of library skills that the bot was given. */
export const setBotLibrarySkills = (
  client: ApiClient,
  botId: string,
  names: readonly string[],
): Promise<ApiResult<RawRecord>> =>
  dedupeInFlight(`lib-bot:${botId}`, () =>
    callApi(
      client,
      `${botPath(botId)}/skills-library`,
      jsonInit('PUT', { skills: [...new Set(names)].slice(0, 500) }),
      asRecord,
    ),
  );
