/*
 * Creates bots, changes the settings of bots and their threads, and deletes archived bots for
 * good. Most functions send a PATCH with just the fields concerned, either to the path of the bot
 * or to that of one thread. Changes that need a confirmation carry it as extra fields or headers.
 * Nothing is stored here: each function receives the client as its first argument and leaves
 * errors to the caller.
 */
import { jsonInit } from '../callApi';
import {
  deleteConfirmHeader,
  type RequestCore,
  type StepUpGrant,
  stepUpHeaders,
} from '../client/core';
import { asRecord, nonEmptyText } from '../records/coerce';
import { normalizeComputerRows } from '../records/computerRow';
import type { ApprovalMode, ComputerKind, ModelSelection, ThreadSurface } from '../records/types';

const botPath = (botId: string) => `/api/bots/${encodeURIComponent(botId)}`;
/**
 * In the engine's paths a thread is found under `tasks`.
 */
const threadPath = (botId: string, threadId: string) =>
  `${botPath(botId)}/tasks/${encodeURIComponent(threadId)}`;

/**
 * Resolves to the response as it is, so callers cannot rely on its shape.
 */
const patch = (core: RequestCore, path: string, fields: object): Promise<unknown> =>
  core.request(path, jsonInit('PATCH', fields));

/** Only the automatic mode on this computer asks for a consent of its own. */
const consentFor = (mode: ApprovalMode, isLocalAutoAcknowledged: boolean) =>
  mode === 'auto' && isLocalAutoAcknowledged ? { acknowledgeLocalAuto: true } : {};

export const botSettingEndpoints = {
  /** Resolves to the id of the new bot, or null when the engine does not tell it. */
  createBot: (core: RequestCore, fields: object): Promise<string | null> =>
    core.request(
      '/api/bots',
      jsonInit('POST', {
        ...fields,
        useDefaults: true,
        ...('modelSelection' in fields && fields.modelSelection
          ? { requireAvailableModel: true }
          : {}),
      }),
      (answer) => {
        const { id, botId, bot } = asRecord(answer);
        // The ID may be sent in three places, and the first text that is not empty wins: `{ bot: {
        // id: 'b1' } }` gives `b1`.
        return nonEmptyText(id) ?? nonEmptyText(botId) ?? nonEmptyText(asRecord(bot).id);
      },
    ),

  patchBot: (core: RequestCore, botId: string, fields: object): Promise<unknown> =>
    patch(core, botPath(botId), fields),

  // The body states that the deletion is final and repeats the name given as confirmation.
  // `headers` stands after the spread, so it replaces any headers from jsonInit.
  deleteArchivedBotPermanently: (
    core: RequestCore,
    botId: string,
    confirmName: string,
  ): Promise<unknown> =>
    core.request(`/api/tolva-bots/${encodeURIComponent(botId)}/delete-permanently`, {
      ...jsonInit('POST', { acknowledgedIrreversible: true, confirmName }),
      headers: deleteConfirmHeader,
    }),

  // Applies to all threads of the bot, not only to new ones. The grant travels in the headers and
  // not in the body, and may be left out.
  setBotAccessAll: (
    core: RequestCore,
    botId: string,
    isEnabled: boolean,
    grant?: StepUpGrant | null,
  ): Promise<unknown> =>
    core.request(`${botPath(botId)}/access-all`, {
      ...jsonInit('POST', { enabled: isEnabled, applyToAllThreads: true }),
      headers: stepUpHeaders(grant),
    }),

  // Translates the choice into the field `computer`: `chat` becomes `off`, `auto` becomes null,
  // and a kind of computer is sent by its name.
  setBotSurface(
    core: RequestCore,
    botId: string,
    surface: 'chat' | 'auto' | ComputerKind,
    isBrowserOn: boolean | undefined,
  ): Promise<unknown> {
    if (surface === 'chat') return patch(core, botPath(botId), { computer: 'off' });
    // `browser: true` is added only if the browser is known to be off. If the state is undefined,
    // the field is left out, and choosing `chat` does not touch the browser at all.
    return patch(core, botPath(botId), {
      computer: surface === 'auto' ? null : surface,
      ...(isBrowserOn === false && { browser: true }),
    });
  },

  /** Null: the thread works where its bot does. */
  setThreadSurface: (
    core: RequestCore,
    botId: string,
    threadId: string,
    surface: ThreadSurface | null,
  ): Promise<unknown> => patch(core, threadPath(botId, threadId), { surface }),

  // Changes the existing threads too unless the caller passes false, which is then sent
  // explicitly. The consent is added only for the mode `auto`: with `ask`-like modes the
  // acknowledgement is ignored even if it is true.
  setBotApproval: (
    core: RequestCore,
    botId: string,
    mode: ApprovalMode,
    applyToAllThreads = true,
    isLocalAutoAcknowledged = false,
  ): Promise<unknown> =>
    patch(core, botPath(botId), {
      approvalMode: mode,
      ...consentFor(mode, isLocalAutoAcknowledged),
      applyToAllThreads,
    }),

  /** Null: the engine works out the thread's permissions anew from its bot's. */
  setThreadApproval: (
    core: RequestCore,
    botId: string,
    threadId: string,
    mode: ApprovalMode | null,
    isLocalAutoAcknowledged = false,
  ): Promise<unknown> =>
    patch(
      core,
      threadPath(botId, threadId),
      mode === null
        ? { refreshPermissions: true, ...consentFor('auto', isLocalAutoAcknowledged) }
        : { approvalMode: mode, ...consentFor(mode, isLocalAutoAcknowledged) },
    ),

  setBotColor: (core: RequestCore, botId: string, color: string): Promise<unknown> =>
    patch(core, botPath(botId), { color }),

  // For the whole bot, the thread's ID goes into the body; otherwise it is part of the path. In
  // both cases the engine is told to require an available model.
  setModel: (
    core: RequestCore,
    botId: string,
    threadId: string,
    modelSelection: ModelSelection,
    isForWholeBot: boolean,
  ): Promise<unknown> =>
    isForWholeBot
      ? patch(core, botPath(botId), { threadId, modelSelection, requireAvailableModel: true })
      : patch(core, threadPath(botId, threadId), { modelSelection, requireAvailableModel: true }),

  // Sends only the first five models, in the order given. An empty chain is sent as an empty list.
  setFallback: (core: RequestCore, botId: string, chain: ModelSelection[]): Promise<unknown> =>
    patch(core, botPath(botId), { fallback: chain.slice(0, 5) }),

  // Sends the same request as patchBot.
  patchBotVoice656: (core: RequestCore, botId: string, fields: object): Promise<unknown> =>
    patch(core, botPath(botId), fields),

  // Null is sent as a value and not left out, so it differs from a patch that does not mention the
  // voice.
  setBotVoice: (core: RequestCore, botId: string, voiceId: string | null): Promise<unknown> =>
    patch(core, botPath(botId), { liveVoice: voiceId }),

  // Not tied to one bot: the path has no ID, and normalizeComputerRows turns the response into the
  // result.
  getComputerRows: (core: RequestCore) =>
    core.request('/api/computers/bots', {}, normalizeComputerRows),
};
