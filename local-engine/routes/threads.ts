import { Hono } from 'hono';
import { queryNumber, readInput } from '../base/http/input';
import { notFound, Refusal } from '../base/http/refusal';
import { newId } from '../base/ids';
import type { ApiEnv } from '../context';
import { type Bot, changeBot, findBot, listBots, publishBot } from '../homes/bots/bots';
import { needRoomFor } from '../homes/settings/limits';
import {
  APPROVAL_MODES,
  readModelSelection,
  readSent,
  SURFACES,
} from '../homes/settings/settingsInput';
import { pageOfMessages } from '../homes/threads/messages';
import { openNewThread } from '../homes/threads/newThread';
import {
  changeThread,
  countThreads,
  describeThread,
  findThreadOfBot,
  listThreads,
  type ThreadSettings,
  touchThread,
} from '../homes/threads/threads';
import { tidyThread } from '../homes/threads/tidyThread';
import { needAdmin } from '../people/access';
import { needConfirmedRights } from '../people/confirmRights';
import { needAvailableModel } from '../sharing/needAvailableModel';

const FOLDER_NAME = { max: 80 };
const foldersOf = ({ settings }: Bot) => settings.projects ?? [];

export const threads = new Hono<ApiEnv>()
  .get('/bots/:botId/threads', (c) => {
    const w = c.var.workspace;
    const bot = findBot(w, c.req.param('botId'));
    const state = c.req.query('state') === 'archived' ? 'archived' : 'open';
    const limit = queryNumber(c, 'limit', 40, 100);
    const [text, before] = [c.req.query('q'), c.req.query('before')];
    const found = listThreads(w, bot.id, { state, limit: limit + 1, text, before });
    const page = found.slice(0, limit);
    const hasMore = found.length > limit;
    return c.json({
      threads: page.map((thread) => describeThread(w, thread)),
      nextBefore: hasMore ? page.at(-1)?.id : null,
      hasMore,
      total: text ? listThreads(w, bot.id, { state, text }).length : countThreads(w, bot.id)[state],
    });
  })
  .get('/bots/:botId/threads/:id', (c) => {
    const w = c.var.workspace;
    const thread = findThreadOfBot(w, c.req.param('botId'), c.req.param('id'));
    return c.json({ thread: describeThread(w, thread) });
  })
  .post('/bots/:botId/tasks', async (c) => {
    const w = c.var.workspace;
    const { id: botId } = findBot(w, c.req.param('botId'));
    const input = await readInput(c);
    const thread = openNewThread(w, {
      botId,
      title: input.optionalText('title')?.trim() ?? 'New thread',
      sendId: input.optionalText('sendId') ?? c.req.header('idempotency-key'),
    });
    publishBot(w, botId, thread.id);
    return c.json({ task: describeThread(w, thread) }, 201);
  })
  .post('/bots/:botId/tasks/:id', (c) => {
    const w = c.var.workspace;
    const { id } = findThreadOfBot(w, c.req.param('botId'), c.req.param('id'));
    touchThread(w, id);
    const thread = findThreadOfBot(w, c.req.param('botId'), id);
    publishBot(w, thread.botId, id);
    const page = pageOfMessages(w, id, queryNumber(c, 'messages', 80, 200));
    return c.json({ task: describeThread(w, thread), ...page, activeLeafId: thread.leafId });
  })
  .patch('/bots/:botId/tasks/:id', async (c) => {
    const w = c.var.workspace;
    const thread = findThreadOfBot(w, c.req.param('botId'), c.req.param('id'));
    const bot = findBot(w, thread.botId);
    const input = await readInput(c);
    const change = readSent<ThreadSettings>(input, {
      surface: (field) => input.optionalOneOf(field, SURFACES),
      approvalMode: (field) => input.oneOf(field, APPROVAL_MODES),
      modelSelection: (field) => readModelSelection(input.record(field)),
      projectId: (field) => input.optionalText(field),
    });
    if (input.optionalFlag('refreshPermissions')) change.approvalMode = undefined;
    const title = input.optionalText('title')?.trim();
    const isArchived = input.optionalFlag('archived');
    const isTidied = title !== undefined || isArchived !== undefined;
    if (isTidied && thread.id === bot.threadId) {
      throw new Refusal(409, 'main_thread', 'The main chat keeps its name and its place.');
    }
    // Where a bot works and what it need not ask for is managed; talking to it is not.
    const isLoosened = 'approvalMode' in change && change.approvalMode !== 'ask';
    const isMoved = 'surface' in change || isArchived !== undefined;
    if (isLoosened || isMoved) needAdmin(c.var.caller);
    if (change.modelSelection && input.optionalFlag('requireAvailableModel')) {
      needAvailableModel(w, change.modelSelection);
    }
    if (change.projectId && !bot.settings.projects?.some(({ id }) => id === change.projectId)) {
      throw notFound('folder');
    }
    if (isMoved && w.turns.of(thread.id)) {
      throw new Refusal(409, 'thread_busy', 'Wait until the bot has finished here.');
    }
    if ('surface' in change) change.surfaceSource = change.surface ? 'user' : undefined;
    // In a bot that need not ask, no thread has to.
    const { approvalMode } = bot.settings;
    if (thread.settings.approvalMode !== change.approvalMode) {
      needConfirmedRights(c, bot.id, approvalMode, change.approvalMode);
    }
    w.db.transaction(() => {
      changeThread(w, thread.id, change);
      if (isTidied) tidyThread(w, { threadId: thread.id, title, isArchived });
      else publishBot(w, bot.id, thread.id);
    });
    return c.json({ ok: true });
  })
  .post('/bots/:botId/projects', async (c) => {
    const w = c.var.workspace;
    const bot = findBot(w, c.req.param('botId'));
    const input = await readInput(c);
    const folders = foldersOf(bot);
    needRoomFor(w, 'maxSections', listBots(w).flatMap(foldersOf).length);
    const name = input.text('name', FOLDER_NAME).trim();
    const project = { id: newId(), name, emoji: input.optionalText('emoji', { max: 16 }) };
    const { settings } = changeBot(w, bot.id, { projects: [...folders, project] });
    return c.json({ project, bot: { id: bot.id, threadId: bot.threadId, ...settings } }, 201);
  })
  .patch('/bots/:botId/projects/:id', async (c) => {
    const w = c.var.workspace;
    const bot = findBot(w, c.req.param('botId'));
    const name = (await readInput(c)).text('name', FOLDER_NAME).trim();
    const folders = bot.settings.projects ?? [];
    const folder = folders.find(({ id }) => id === c.req.param('id'));
    if (!folder) throw notFound('folder');
    const project = { ...folder, name };
    const projects = folders.map((other) => (other === folder ? project : other));
    const { settings } = changeBot(w, bot.id, { projects });
    return c.json({ project, bot: { id: bot.id, threadId: bot.threadId, ...settings } });
  });
