/*
 * Turns calls about the library, skills and inbox into HTTP requests to the engine. Each function
 * builds a path from its arguments and passes it to the request method of the core. Reads also
 * pass a function that converts the raw answer to typed records, while writes return the answer as
 * it is. The groups are merged with the mail and backup endpoints into one object, so a name used
 * in two groups would keep only the later function.
 */
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { asNumber, asRecord } from '../records/coerce';
import { normalizeInbox } from '../records/workspaceInbox';
import { normalizeLibrary } from '../records/workspaceLibrary';
import {
  normalizeBotPresets,
  normalizeSkillBurgers,
  normalizeSkills,
} from '../records/workspaceSkills';
import type {
  BotPreset,
  InboxAction,
  InboxItem,
  LibraryListing,
  Skill,
  SkillBurger,
} from '../records/workspaceTypes';
import { backupEndpoints } from './backup';
import { mailEndpoints } from './mail';

/**
 * Encoding keeps an ID in one path segment: "a/b" becomes "a%2Fb".
 */
const botPath = (botId: string) => `/api/bots/${encodeURIComponent(botId)}`;
/**
 * Null, undefined and an empty ID all give no query. "t 1" gives "?threadId=t%201".
 */
const threadQuery = (threadId?: string | null) =>
  threadId ? `?threadId=${encodeURIComponent(threadId)}` : '';

const libraryEndpoints = {
  getLibrary: (core: RequestCore, botId: string): Promise<LibraryListing> =>
    core.request(`${botPath(botId)}/library`, {}, (answer) => normalizeLibrary(answer)),

  /** The library of all bots, or of one with the names of its threads. */
  getAllLibrary(core: RequestCore, botId?: string | null): Promise<LibraryListing> {
    // Asks for at most 200 items and requests no further page.
    const query = new URLSearchParams({ includeHidden: '0', limit: '200' });
    if (botId) query.set('botId', botId);
    return core.request(`/api/tolva-library/all?${query}`, {}, (answer) =>
      normalizeLibrary(answer, true),
    );
  },

  getPresets: (core: RequestCore): Promise<BotPreset[]> =>
    core.request('/api/bot-presets', {}, normalizeBotPresets),

  getSkills: (core: RequestCore, botId: string, threadId?: string | null): Promise<Skill[]> =>
    core.request(`${botPath(botId)}/skills${threadQuery(threadId)}`, {}, normalizeSkills),

  // The thread goes into both the query and the body. Null or an empty ID becomes undefined, which
  // JSON leaves out, so the body then holds just the new state.
  setSkillEnabled: (
    core: RequestCore,
    botId: string,
    skillName: string,
    isEnabled: boolean,
    threadId?: string | null,
  ): Promise<unknown> =>
    core.request(
      `${botPath(botId)}/skills/${encodeURIComponent(skillName)}${threadQuery(threadId)}`,
      jsonInit('PATCH', { enabled: isEnabled, threadId: threadId || undefined }),
    ),

  // Posts to the same path as addSkillSource. The engine can tell the two apart only by the fields
  // in the body.
  addSkillText: (core: RequestCore, botId: string, name: string, text: string): Promise<unknown> =>
    core.request(`${botPath(botId)}/skills`, jsonInit('POST', { name, text })),

  addSkillSource: (core: RequestCore, botId: string, source: string): Promise<unknown> =>
    core.request(`${botPath(botId)}/skills`, jsonInit('POST', { source })),

  getSkillBurgers: (core: RequestCore): Promise<SkillBurger[]> =>
    core.request('/api/skill-burgers', {}, normalizeSkillBurgers),
};

const inboxEndpoints = {
  getInbox: (core: RequestCore): Promise<InboxItem[]> =>
    core.request('/api/inbox', {}, normalizeInbox),

  getInboxCount: (core: RequestCore): Promise<number> =>
    core.request('/api/inbox/count', {}, (answer) => asNumber(asRecord(answer).count)),

  // The action is the last path segment: "i/1" with "unread" posts to "/api/inbox/i%2F1/unread".
  markInbox: (core: RequestCore, itemId: string, action: InboxAction): Promise<unknown> =>
    core.request(`/api/inbox/${encodeURIComponent(itemId)}/${action}`, jsonInit('POST', {})),

  markAllInboxRead: (core: RequestCore): Promise<unknown> =>
    core.request('/api/inbox/read-all', jsonInit('POST', {})),
};

/** What the workspace holds outside its conversations. */
export const contentEndpoints = {
  ...libraryEndpoints,
  ...inboxEndpoints,
  ...mailEndpoints,
  ...backupEndpoints,
};
