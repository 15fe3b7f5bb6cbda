/*
 * Reads and changes the skills of a bot and the library that all bots share. Both kinds of entry
 * go through `normalizeSkillEntry`, which drops nameless ones and fills in defaults, so the
 * callers get complete records inside an `ApiResult`. The writes are wrapped in `dedupeInFlight`
 * under a key built from what they change, and they return the raw response record instead of a
 * fresh listing.
 */
import { type ApiResult, callApi, dedupeInFlight, jsonInit } from '../callApi';
import { asRecord, asSentText, collect, nonEmptyText, type RawRecord } from '../records/coerce';
import { botPath } from './botPath';
import type { ApiClient } from './callFeatureApi';

export interface SkillEntry {
  name: string;
  description: string;
  enabled: boolean;
  source: string;
  /** The skill comes from the library that all bots share. */
  shared: boolean;
}

/**
 * The three lists are normalized independently of each other, so a name in `assigned` need not
 * have an entry in `library`.
 */
export interface SkillListing {
  skills: SkillEntry[];
  library: SkillEntry[];
  /** Names of the library skills that are assigned to this bot. */
  assigned: string[];
}

export interface LibrarySkill {
  name: string;
  description: string;
  enabled: boolean;
  everyBot: boolean;
}

const libraryPath = '/api/skills-library';

/**
 * The name is encoded because it may contain spaces or slashes, which would otherwise change the
 * path.
 */
const skillPath = (botId: string, name: string) =>
  `${botPath(botId)}/skills/${encodeURIComponent(name)}`;

const readText = (body: RawRecord) => asSentText(body.text);

/**
 * Turns one raw entry into a complete record. For example, `{ name: 'a' }` with `isShared` false
 * becomes an enabled skill with the source 'bot', because only an explicit `enabled: false`
 * switches a skill off.
 */
function normalizeSkillEntry(value: unknown, isShared: boolean): SkillEntry | null {
  const entry = asRecord(value);
  const name = nonEmptyText(entry.name);
  // The name identifies a skill in every later request, so an entry without one is of no use.
  // `collect` leaves out the null.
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
  // `skills` holds the bot's own entries and `library` the shared ones. The flag passed here
  // decides that, not a field of the response. Assigned skills may be listed as plain names or as
  // objects with a name, and both end up as names.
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
): Promise<ApiResult<string>> => callApi(client, skillPath(botId, name), {}, readText);

/**
 * The key contains the bot and the skill, so switching one skill is kept apart from switching
 * another.
 */
export const setBotSkillEnabled = (
  client: ApiClient,
  botId: string,
  name: string,
  isEnabled: boolean,
): Promise<ApiResult<RawRecord>> =>
  dedupeInFlight(`skill-en:${botId}:${name}`, () =>
    callApi(client, skillPath(botId, name), jsonInit('PATCH', { enabled: isEnabled }), asRecord),
  );

export const getSkillsLibrary = (client: ApiClient): Promise<ApiResult<LibrarySkill[]>> =>
  callApi(client, libraryPath, {}, (body) =>
    collect(body.skills ?? body.library, (value) => {
      // `isShared` only affects `source` and `shared` here, and neither is part of a
      // `LibrarySkill`.
      const entry = normalizeSkillEntry(value, true);
      if (entry === null) return null;
      const { name, description, enabled } = entry;
      // `everyBot` is read from the raw value because `SkillEntry` does not carry it. Anything but
      // a literal true counts as false.
      return { name, description, enabled, everyBot: asRecord(value).everyBot === true };
    }),
  );

export const getLibrarySkillText = (client: ApiClient, name: string): Promise<ApiResult<string>> =>
  callApi(client, `${libraryPath}/${encodeURIComponent(name)}`, {}, readText);

/**
 * Changes the skill in the library itself, while `setBotSkillEnabled` addresses it under one bot.
 */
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

/** Replaces the whole list of library skills that are assigned to the bot. */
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
