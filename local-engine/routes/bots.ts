import { type Context, Hono } from 'hono';
import { type Input, queryNumber, readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import { deleteBot } from '../bot/keeping/deleteBot';
import { duplicateBot } from '../bot/keeping/duplicateBot';
import type { ApiEnv, Workspace } from '../context';
import {
  type Bot,
  type BotSettings,
  changeBot,
  createBot,
  describeBots,
  findBot,
  needRoomForBot,
  publishBot,
} from '../homes/bots/bots';
import { grantIdIn, isLentModel } from '../homes/bots/lentModel';
import { createFromPreset, findPreset, listPresets } from '../homes/bots/presets';
import { forgetData } from '../homes/data/botData';
import { replanRoutines } from '../homes/routines/routines';
import { listSecrets, shareSecret } from '../homes/safe/secrets';
import { limitsOf } from '../homes/settings/limits';
import {
  APPROVAL_MODES,
  COMPUTERS,
  readModelSelection,
  readSent,
} from '../homes/settings/settingsInput';
import { describeQueues } from '../homes/threads/queue';
import { changeThread, followBot } from '../homes/threads/threads';
import { needConfirmedRights } from '../people/confirmRights';
import { needStepUp } from '../people/passkeyTokens';
import { usualModel } from '../reach/models/selection';
import { chooseModel } from '../sharing/manage';
import { needAvailableModel } from '../sharing/needAvailableModel';

const readSettings = (input: Input): Partial<BotSettings> =>
  readSent<BotSettings>(input, {
    name: (field) => input.text(field, { max: 120 }).trim(),
    title: (field) => input.optionalText(field, { mayBeBlank: true }),
    description: (field) => input.optionalText(field, { max: 4000, mayBeBlank: true }),
    instructions: (field) => input.optionalText(field, { max: 24_000, mayBeBlank: true }),
    color: (field) => input.optionalText(field, { max: 40 }),
    hidden: (field) => input.flag(field),
    computer: (field) => input.optionalOneOf(field, COMPUTERS) ?? null,
    browser: (field) => input.flag(field),
    approvalMode: (field) => input.oneOf(field, APPROVAL_MODES),
    autoApprove: (field) => input.flag(field),
    mcpServers: (field) => (input.isNull(field) ? null : input.texts(field)),
    modelSelection: (field) => readModelSelection(input.record(field)),
    fallback: (field) => input.records(field, 5).map(readModelSelection),
    liveVoice: (field) => input.optionalText(field) ?? null,
    liveOverride: (field) => input.optionalRecord(field)?.fields ?? null,
    speakReplies: (field) => input.flag(field),
    voiceNotes: (field) => input.flag(field),
    voiceNoteEveryReply: (field) => input.optionalFlag(field) ?? null,
    voicePlaybackRate: (field) => input.optionalNumber(field, 0.25, 4) ?? null,
  });

function needProtectedStays(settings: BotSettings): void {
  if (settings.defaultBot) {
    throw new Refusal(
      400,
      'default_bot_protected',
      "The default bot can't be deleted or archived.",
    );
  }
  if (settings.chiefOfStaff) {
    const text = 'This bot is the chief of staff. Choose another one first.';
    throw new Refusal(400, 'chief_of_staff_protected', text);
  }
}

/** Working alone on the user's own computer is only ever switched on by an express yes. */
function needLocalAutoAcknowledged(input: Input, after: BotSettings): void {
  const isNew = input.has('approvalMode') || input.has('computer');
  const isLocalAuto = after.approvalMode === 'auto' && after.computer === 'local';
  if (!isNew || !isLocalAuto || input.optionalFlag('acknowledgeLocalAuto')) return;
  const text = 'Automatic approval on this computer must be confirmed first.';
  throw new Refusal(409, 'local_auto_not_acknowledged', text);
}

/** A bot at work stays where it is. */
function needIdleToMove(w: Workspace, { id, settings }: Bot, to: BotSettings['computer']): void {
  if (to === undefined || to === (settings.computer ?? null)) return;
  if (w.turns.ofBot(id).length === 0) return;
  throw new Refusal(409, 'bot_busy', 'Wait until the bot has finished, then change its place.');
}

function patchBot(c: Context<ApiEnv>, id: string, input: Input): void {
  const w = c.var.workspace;
  const bot = findBot(w, id);
  const change = readSettings(input);
  if (change.hidden) needProtectedStays(bot.settings);
  const isBack = change.hidden === false && bot.settings.hidden;
  if (isBack && limitsOf(w).excludeArchivedBots) needRoomForBot(w);
  if (change.modelSelection && input.optionalFlag('requireAvailableModel')) {
    needAvailableModel(w, change.modelSelection);
  }
  needLocalAutoAcknowledged(input, { ...bot.settings, ...change });
  needIdleToMove(w, bot, change.computer);
  needConfirmedRights(c, id, bot.settings.approvalMode, change.approvalMode);
  w.db.transaction(() => {
    if (change.approvalMode && input.optionalFlag('applyToAllThreads')) followBot(w, id);
    if (change.modelSelection) changeThread(w, bot.threadId, { modelSelection: undefined });
    changeBot(w, id, change);
    const model = change.modelSelection;
    if (model && isLentModel(model)) chooseModel(w, grantIdIn(model), model.model);
    if (change.hidden !== undefined) replanRoutines(w, id);
  });
}

export const bots = new Hono<ApiEnv>()
  .get('/bots', (c) => {
    const w = c.var.workspace;
    const messages = queryNumber(c, 'messages', 80, 200);
    return c.json({
      bots: describeBots(w, messages, queryNumber(c, 'tail', messages, 200)),
      botQueuedMessages: describeQueues(w),
    });
  })
  .get('/bot-presets', (c) => c.json({ presets: listPresets(c.var.workspace) }))
  .post('/bots', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const name = input.text('name', { max: 120 }).trim();
    const settings: BotSettings = {
      modelSelection: usualModel(w),
      approvalMode: 'ask',
      ...readSettings(input),
      name,
    };
    // A form without a role sends the name in its place.
    if (settings.title?.trim() === name) delete settings.title;
    if (input.optionalFlag('requireAvailableModel')) needAvailableModel(w, settings.modelSelection);
    needRoomForBot(w);
    const presetId = input.optionalText('presetId');
    const preset = presetId && findPreset(w, presetId);
    const bot = preset ? createFromPreset(w, preset, settings) : createBot(w, settings);
    publishBot(w, bot.id);
    return c.json({ id: bot.id, threadId: bot.threadId }, 201);
  })
  .patch('/bots/:id', async (c) => {
    patchBot(c, c.req.param('id'), await readInput(c));
    return c.json({ ok: true });
  })
  .get('/bots/:id/instructions', (c) => {
    const { settings } = findBot(c.var.workspace, c.req.param('id'));
    return c.json({ text: settings.instructions ?? '' });
  })
  .post('/bots/:id/access-all', async (c) => {
    const w = c.var.workspace;
    const bot = findBot(w, c.req.param('id'));
    const { id } = bot;
    if (!(await readInput(c)).flag('enabled')) {
      changeBot(w, id, { approvalMode: 'ask' });
      return c.json({ ok: true });
    }
    needIdleToMove(w, bot, null);
    needStepUp(c, 'access_all', { botId: id, target: 'full' });
    w.db.transaction(() => {
      followBot(w, id);
      for (const kind of ['secret', 'login'] as const) {
        for (const secret of listSecrets(w, kind)) shareSecret(w, kind, secret.id, id);
      }
      const all = { computer: null, browser: true, mcpServers: null };
      changeBot(w, id, { ...all, approvalMode: 'full', autoApprove: true });
    });
    return c.json({ ok: true });
  })
  .post('/bots/:id/duplicate', (c) => {
    const w = c.var.workspace;
    needRoomForBot(w);
    const { bot, isPaused } = duplicateBot(w, c.req.param('id'));
    publishBot(w, bot.id);
    return c.json({ bot: { id: bot.id }, paused: isPaused }, 201);
  })
  .post('/tolva-bots/:id/delete-permanently', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { id, settings } = findBot(w, c.req.param('id'));
    if (
      c.req.header('x-tolva-delete-confirm') !== '2-step' ||
      !input.flag('acknowledgedIrreversible')
    ) {
      throw new Refusal(403, 'not_confirmed', 'Deleting for ever must be confirmed twice.');
    }
    needProtectedStays(settings);
    if (!settings.hidden) {
      const text = 'Bot must be archived (hidden) before permanent deletion';
      throw new Refusal(409, 'bot_must_be_archived_first', text);
    }
    if (input.text('confirmName', { max: 200 }) !== settings.name) {
      throw new Refusal(
        400,
        'confirm_name_mismatch',
        'The typed name is another one.',
        'confirmName',
      );
    }
    if (w.turns.ofBot(id).length > 0) {
      throw new Refusal(409, 'bot_busy', 'Wait until the bot has finished, then delete it.');
    }
    await forgetData(w, id);
    await deleteBot(w, id);
    return c.json({ ok: true });
  });
