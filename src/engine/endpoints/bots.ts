/*
 * Calls the engine's HTTP routes for bots: creating, copying and deleting them, and changing
 * settings such as model, approval mode, voice and surface. Nothing is kept between calls; a
 * function builds a path and a body, hands them to `client.request` and returns the result, with a
 * reader function where fields of the response matter. The setters other than `setBotAccessAll` go
 * through `patch`, which targets a whole bot or, with `threadPath`, a single thread. Where a
 * `StepUpGrant` is accepted, `stepUpHeaders` turns it into request headers.
 */
import { jsonInit } from '../callApi';
import {
  deleteConfirmHeader,
  type RequestCore,
  type StepUpGrant,
  stepUpHeaders,
} from '../client/requestCore';
import { EngineError } from '../errors';
import { asRecord, asSentText, nonEmptyText } from '../records/coerce';
import { normalizeComputerRows } from '../records/computerRow';
import type { ApprovalMode, ComputerKind, ModelSelection, ThreadSurface } from '../records/types';
import { normalizeBotPresets } from '../records/workspaceSkills';
import type { BotPreset } from '../records/workspaceTypes';
import { botPath } from './botPath';

/** Returns the id of the new bot, or null if the response contains none. */
export const createBot = (client: RequestCore, fields: object): Promise<string | null> =>
  client.request(
    '/api/bots',
    jsonInit('POST', {
      ...fields,
      useDefaults: true,
      ...('modelSelection' in fields && fields.modelSelection
        ? { requireAvailableModel: true }
        : {}),
    }),
    (response) => {
      // The id is looked up in three places, and the first non-empty text wins: `id`, then
      // `botId`, then `bot.id`. A response of `{ bot: { id: 'x' } }` therefore gives 'x'.
      const { id, botId, bot } = asRecord(response);
      return nonEmptyText(id) ?? nonEmptyText(botId) ?? nonEmptyText(asRecord(bot).id);
    },
  );

export const getPresets = (client: RequestCore): Promise<BotPreset[]> =>
  client.request('/api/bot-presets', {}, normalizeBotPresets);

/**
 * The id of the copy is null if the response has no usable `bot.id`, so callers must handle a copy
 * that succeeded without telling its id.
 */
export function duplicateBot(
  client: RequestCore,
  botId: string,
): Promise<{ id: string | null; paused: boolean }> {
  return client.request(`${botPath(botId)}/duplicate`, jsonInit('POST', {}), (value) => {
    const response = asRecord(value);
    // `paused` is true only for a literal `true`; a missing field or the text 'true' counts as not
    // paused.
    return { id: nonEmptyText(asRecord(response.bot).id), paused: response.paused === true };
  });
}

/**
 * The thread id is encoded because it becomes one path segment: 'a/b' turns into 'a%2Fb' and
 * cannot add a segment.
 */
const threadPath = (botId: string, threadId: string) =>
  `${botPath(botId)}/tasks/${encodeURIComponent(threadId)}`;

/**
 * Without a grant, no step-up headers are added to the request. The fields are sent as given, so a
 * field that must stay unchanged has to be left out.
 */
const patch = (
  client: RequestCore,
  path: string,
  fields: object,
  grant?: StepUpGrant,
): Promise<unknown> =>
  client.request(path, {
    ...jsonInit('PATCH', fields),
    ...(grant && { headers: stepUpHeaders(grant) }),
  });

/**
 * Confirms that the user allows the bot to work on this computer without asking for approval. The
 * engine requires this only for the mode "auto".
 */
const localAutoConsent = (mode: ApprovalMode, isLocalAutoAcknowledged: boolean) =>
  mode === 'auto' && isLocalAutoAcknowledged ? { acknowledgeLocalAuto: true } : {};

export const patchBot = (client: RequestCore, botId: string, fields: object): Promise<unknown> =>
  patch(client, botPath(botId), fields);

/**
 * Returns the user's instructions for all conversations of a bot, or null if the engine does not
 * support them.
 */
export async function getInstructions(client: RequestCore, botId: string): Promise<string | null> {
  // A 404 is the one failure that becomes null. Other errors are thrown again, so that a network
  // or server problem is not mistaken for an engine without this feature.
  try {
    const response = await client.request(`${botPath(botId)}/instructions`);
    return asSentText(asRecord(response).text);
  } catch (error) {
    if (error instanceof EngineError && error.status === 404) return null;
    throw error;
  }
}

/**
 * The caller supplies the name for the confirmation; it is passed on without a check here. The
 * route does not start with `botPath`, so the id is encoded in place.
 */
export const deleteArchivedBotPermanently = (
  client: RequestCore,
  botId: string,
  confirmName: string,
): Promise<unknown> =>
  client.request(`/api/tolva-bots/${encodeURIComponent(botId)}/delete-permanently`, {
    ...jsonInit('POST', { acknowledgedIrreversible: true, confirmName }),
    headers: deleteConfirmHeader,
  });

/**
 * Applies to the existing threads of the bot too, since `applyToAllThreads` is fixed to true.
 * Unlike in `patch`, `stepUpHeaders` is called even without a grant and has to accept null and
 * undefined.
 */
export const setBotAccessAll = (
  client: RequestCore,
  botId: string,
  isEnabled: boolean,
  grant?: StepUpGrant | null,
): Promise<unknown> =>
  client.request(`${botPath(botId)}/access-all`, {
    ...jsonInit('POST', { enabled: isEnabled, applyToAllThreads: true }),
    headers: stepUpHeaders(grant),
  });

/**
 * Translates the choice into the `computer` field: 'chat' becomes 'off', 'auto' becomes null, and
 * a computer kind is sent as it is.
 */
export function setBotSurface(
  client: RequestCore,
  botId: string,
  surface: 'chat' | 'auto' | ComputerKind,
  isBrowserOn: boolean | undefined,
): Promise<unknown> {
  // Returns early so that choosing 'chat' never touches the browser setting.
  if (surface === 'chat') return patch(client, botPath(botId), { computer: 'off' });
  // `browser: true` is added only if `isBrowserOn` is exactly false. With undefined, the state is
  // unknown and the field is left out, as it is when the browser is already on.
  return patch(client, botPath(botId), {
    computer: surface === 'auto' ? null : surface,
    ...(isBrowserOn === false && { browser: true }),
  });
}

/** With null, the thread runs where its bot runs. */
export const setThreadSurface = (
  client: RequestCore,
  botId: string,
  threadId: string,
  surface: ThreadSurface | null,
): Promise<unknown> => patch(client, threadPath(botId, threadId), { surface });

/**
 * Changes the threads of the bot as well unless the caller passes false for `applyToAllThreads`.
 * The acknowledgement has an effect only with the mode 'auto'; for other modes `localAutoConsent`
 * adds nothing.
 */
export const setBotApproval = (
  client: RequestCore,
  botId: string,
  mode: ApprovalMode,
  applyToAllThreads = true,
  isLocalAutoAcknowledged = false,
  grant?: StepUpGrant,
): Promise<unknown> =>
  patch(
    client,
    botPath(botId),
    {
      approvalMode: mode,
      ...localAutoConsent(mode, isLocalAutoAcknowledged),
      applyToAllThreads,
    },
    grant,
  );

/** With null, the engine derives the permissions of the thread from its bot again. */
export const setThreadApproval = (
  client: RequestCore,
  botId: string,
  threadId: string,
  mode: ApprovalMode | null,
  isLocalAutoAcknowledged = false,
  grant?: StepUpGrant,
): Promise<unknown> =>
  patch(
    client,
    threadPath(botId, threadId),
    mode === null
      ? { refreshPermissions: true, ...localAutoConsent('auto', isLocalAutoAcknowledged) }
      : { approvalMode: mode, ...localAutoConsent(mode, isLocalAutoAcknowledged) },
    grant,
  );

export const setBotColor = (client: RequestCore, botId: string, color: string): Promise<unknown> =>
  patch(client, botPath(botId), { color });

/**
 * For the whole bot, the thread id moves from the path into the body. Both variants set
 * `requireAvailableModel`, as `createBot` does when it is given a model.
 */
export const setModel = (
  client: RequestCore,
  botId: string,
  threadId: string,
  modelSelection: ModelSelection,
  isForWholeBot: boolean,
): Promise<unknown> =>
  isForWholeBot
    ? patch(client, botPath(botId), { threadId, modelSelection, requireAvailableModel: true })
    : patch(client, threadPath(botId, threadId), { modelSelection, requireAvailableModel: true });

/**
 * Sends at most the first five models and drops the rest silently, so a chain of seven loses its
 * last two. An empty chain is sent as an empty list.
 */
export const setFallback = (
  client: RequestCore,
  botId: string,
  chain: ModelSelection[],
): Promise<unknown> => patch(client, botPath(botId), { fallback: chain.slice(0, 5) });

/**
 * A null voice is sent as an explicit null, not left out of the body.
 */
export const setBotVoice = (
  client: RequestCore,
  botId: string,
  voiceId: string | null,
): Promise<unknown> => patch(client, botPath(botId), { liveVoice: voiceId });

export const getComputerRows = (client: RequestCore) =>
  client.request('/api/computers/bots', {}, normalizeComputerRows);
