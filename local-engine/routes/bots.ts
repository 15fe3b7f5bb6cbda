import { type Context, Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { type Input, queryNumber, readInput } from '../base/http/input';
import { deleteBot } from '../bot/manage/deleteBot';
import { duplicateBot } from '../bot/manage/duplicateBot';
import type { ApiEnv, Workspace } from '../context';
import { defaultModelForNewBot } from '../integrations/models/modelSelection';
import { requireStepUpForAutonomy } from '../people/autonomousMode';
import { requireStepUp } from '../people/passkeyTokens';
import { chooseLentModel } from '../sharing/manageSharing';
import { requireAvailableModel } from '../sharing/requireAvailableModel';
import { readBotSettings } from '../workspaces/bots/botSettings';
import {
  type Bot,
  type BotSettings,
  changeBot,
  createBot,
  describeBots,
  publishBot,
  requireBelowBotLimit,
  requireBot,
} from '../workspaces/bots/bots';
import { grantIdOf, isLentModel } from '../workspaces/bots/lentModelId';
import { createBotFromPreset, listPresets, requirePreset } from '../workspaces/bots/presets';
import { deleteData } from '../workspaces/data/botData';
import { rescheduleRoutines } from '../workspaces/routines/routines';
import { getLimits } from '../workspaces/settings/limits';
import { describeQueues } from '../workspaces/threads/queue';
import { changeThread, resetApprovalModes } from '../workspaces/threads/threads';
import { allowSecretForBot, listSecrets } from '../workspaces/vault/secrets';

function requireRemovable(settings: BotSettings): void {
  if (settings.defaultBot) {
    throw new ApiError(
      400,
      'default_bot_protected',
      "The default bot can't be deleted or archived.",
    );
  }
  if (settings.chiefOfStaff) {
    const text = 'This bot is the chief of staff. Choose another one first.';
    throw new ApiError(400, 'chief_of_staff_protected', text);
  }
}

/** The user must confirm before a bot may work on their own computer without asking. */
function requireLocalAutoAcknowledged(input: Input, after: BotSettings): void {
  const isNew = input.has('approvalMode') || input.has('computer');
  const isLocalAuto = after.approvalMode === 'auto' && after.computer === 'local';
  if (!isNew || !isLocalAuto || input.optionalFlag('acknowledgeLocalAuto')) return;
  const text = 'Automatic approval on this computer must be confirmed first.';
  throw new ApiError(409, 'local_auto_not_acknowledged', text);
}

function requireIdleToMove(w: Workspace, { id, settings }: Bot, to: BotSettings['computer']): void {
  if (to === undefined || to === (settings.computer ?? null)) return;
  if (w.turns.listByBot(id).length === 0) return;
  throw new ApiError(409, 'bot_busy', 'Wait until the bot has finished, then change its place.');
}

function patchBot(c: Context<ApiEnv>, id: string, input: Input): void {
  const w = c.var.workspace;
  const bot = requireBot(w, id);
  const change = readBotSettings(input);
  if (change.hidden) requireRemovable(bot.settings);
  const isUnarchived = change.hidden === false && bot.settings.hidden;
  if (isUnarchived && getLimits(w).excludeArchivedBots) requireBelowBotLimit(w);
  if (change.modelSelection && input.optionalFlag('requireAvailableModel')) {
    requireAvailableModel(w, change.modelSelection);
  }
  requireLocalAutoAcknowledged(input, { ...bot.settings, ...change });
  requireIdleToMove(w, bot, change.computer);
  requireStepUpForAutonomy(c, id, bot.settings.approvalMode, change.approvalMode);
  w.db.transaction(() => {
    if (change.approvalMode && input.optionalFlag('applyToAllThreads')) resetApprovalModes(w, id);
    if (change.modelSelection) changeThread(w, bot.threadId, { modelSelection: undefined });
    changeBot(w, id, change);
    const model = change.modelSelection;
    if (model && isLentModel(model)) chooseLentModel(w, grantIdOf(model), model.model);
    if (change.hidden !== undefined) rescheduleRoutines(w, id);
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
      modelSelection: defaultModelForNewBot(w),
      approvalMode: 'ask',
      ...readBotSettings(input),
      name,
    };
    // If the user entered no role, the client sends the bot's name as its title.
    if (settings.title?.trim() === name) delete settings.title;
    if (input.optionalFlag('requireAvailableModel'))
      requireAvailableModel(w, settings.modelSelection);
    requireBelowBotLimit(w);
    const presetId = input.optionalText('presetId');
    const preset = presetId && requirePreset(w, presetId);
    const bot = preset ? createBotFromPreset(w, preset, settings) : createBot(w, settings);
    publishBot(w, bot.id);
    return c.json({ id: bot.id, threadId: bot.threadId }, 201);
  })
  .patch('/bots/:id', async (c) => {
    patchBot(c, c.req.param('id'), await readInput(c));
    return c.json({ ok: true });
  })
  .get('/bots/:id/instructions', (c) => {
    const { settings } = requireBot(c.var.workspace, c.req.param('id'));
    return c.json({ text: settings.instructions ?? '' });
  })
  .post('/bots/:id/access-all', async (c) => {
    const w = c.var.workspace;
    const bot = requireBot(w, c.req.param('id'));
    const { id } = bot;
    if (!(await readInput(c)).flag('enabled')) {
      changeBot(w, id, { approvalMode: 'ask' });
      return c.json({ ok: true });
    }
    requireIdleToMove(w, bot, null);
    requireStepUp(c, 'access_all', { botId: id, target: 'full' });
    w.db.transaction(() => {
      resetApprovalModes(w, id);
      for (const kind of ['secret', 'login'] as const) {
        for (const secret of listSecrets(w, kind)) allowSecretForBot(w, kind, secret.id, id);
      }
      const all = { computer: null, browser: true, mcpServers: null };
      changeBot(w, id, { ...all, approvalMode: 'full', autoApprove: true });
    });
    return c.json({ ok: true });
  })
  .post('/bots/:id/duplicate', (c) => {
    const w = c.var.workspace;
    requireBelowBotLimit(w);
    const { bot, isPaused } = duplicateBot(w, c.req.param('id'));
    publishBot(w, bot.id);
    return c.json({ bot: { id: bot.id }, paused: isPaused }, 201);
  })
  .post('/tolva-bots/:id/delete-permanently', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { id, settings } = requireBot(w, c.req.param('id'));
    if (
      c.req.header('x-tolva-delete-confirm') !== '2-step' ||
      !input.flag('acknowledgedIrreversible')
    ) {
      throw new ApiError(403, 'not_confirmed', 'Permanent deletion must be confirmed twice.');
    }
    requireRemovable(settings);
    if (!settings.hidden) {
      const text = 'Bot must be archived (hidden) before permanent deletion';
      throw new ApiError(409, 'bot_must_be_archived_first', text);
    }
    if (input.text('confirmName', { max: 200 }) !== settings.name) {
      throw new ApiError(
        400,
        'confirm_name_mismatch',
        'The typed name does not match.',
        'confirmName',
      );
    }
    if (w.turns.listByBot(id).length > 0) {
      throw new ApiError(409, 'bot_busy', 'Wait until the bot has finished, then delete it.');
    }
    await deleteData(w, id);
    await deleteBot(w, id);
    return c.json({ ok: true });
  });
