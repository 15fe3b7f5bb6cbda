/*
 * Lists, opens, creates and changes the threads of a bot, and keeps the folders they can be put
 * in. Handlers first resolve the bot or the thread, which ends the request if it does not exist or
 * belong together, and then act on it. Changes to a thread run through a row of checks before a
 * single transaction writes them. Folders are part of the settings of the bot, so changing one
 * means writing the whole list again.
 */
import { Hono } from 'hono';
import { collapseText } from '../../src/engine/migration/text';
import { ApiError, notFound } from '../base/http/apiError';
import { queryNumber, readInput } from '../base/http/input';
import { newId } from '../base/ids';
import type { ApiEnv } from '../context';
import { requireAdmin } from '../people/access';
import { requireStepUpForAutonomy } from '../people/autonomousMode';
import { requireAvailableModel } from '../sharing/requireAvailableModel';
import { type Bot, changeBot, listBots, publishBot, requireBot } from '../workspaces/bots/bots';
import { requireBelowLimit } from '../workspaces/settings/limits';
import { listMessages } from '../workspaces/threads/messages';
import { openNewThread } from '../workspaces/threads/openNewThread';
import { applyThreadRequest } from '../workspaces/threads/threadRequest';
import { readThreadSettings } from '../workspaces/threads/threadSettings';
import {
  changeThread,
  countThreads,
  describeThread,
  findThreadsByTitle,
  findWaitingThreads,
  listThreads,
  requireThreadOfBot,
  touchThread,
} from '../workspaces/threads/threads';

const FOLDER_NAME_TEXT = { max: 80 };
const getFolders = ({ settings }: Bot) => settings.projects ?? [];

export const threads = new Hono<ApiEnv>()
  .get('/bots/:botId/threads', (c) => {
    const w = c.var.workspace;
    const bot = requireBot(w, c.req.param('botId'));
    // Any value other than "archived" counts as open, so a wrong one causes no error.
    const state = c.req.query('state') === 'archived' ? 'archived' : 'open';
    const limit = queryNumber(c, 'limit', 40, 100);
    const [text, before] = [c.req.query('q'), c.req.query('before')];
    // Reads one thread more than the page shows, to learn whether others follow. With a limit of 1
    // and two matches, 2 are read, 1 is shown, hasMore is true and nextBefore is the ID of the one
    // shown.
    const found = listThreads(w, bot.id, { state, limit: limit + 1, text, before });
    const page = found.slice(0, limit);
    const hasMore = found.length > limit;
    // Looked up once for the whole page, instead of once for each thread.
    const waiting = findWaitingThreads(w);
    // The total leaves out "before", so it stays the same from page to page. With a search text it
    // counts the matches, otherwise all threads in that state.
    return c.json({
      threads: page.map((thread) => describeThread(w, thread, waiting)),
      nextBefore: hasMore ? page.at(-1)?.id : null,
      hasMore,
      total: text
        ? findThreadsByTitle(w, bot.id, { state, text }).length
        : countThreads(w, bot.id)[state],
    });
  })
  .get('/bots/:botId/threads/:id', (c) => {
    const w = c.var.workspace;
    const thread = requireThreadOfBot(w, c.req.param('botId'), c.req.param('id'));
    return c.json({ thread: describeThread(w, thread) });
  })
  .post('/bots/:botId/tasks', async (c) => {
    const w = c.var.workspace;
    const { id: botId } = requireBot(w, c.req.param('botId'));
    const input = await readInput(c);
    // An ID for the sending in the body takes precedence over the idempotency header.
    const thread = openNewThread(w, {
      botId,
      title: input.optionalText('title')?.trim() ?? 'New thread',
      sendId: input.optionalText('sendId') ?? c.req.header('idempotency-key'),
    });
    publishBot(w, botId, thread.id);
    return c.json({ task: describeThread(w, thread) }, 201);
  })
  .post('/bots/:botId/tasks/:id', (c) => {
    // Checks that the thread belongs to the bot before touchThread changes it.
    const w = c.var.workspace;
    const { id } = requireThreadOfBot(w, c.req.param('botId'), c.req.param('id'));
    touchThread(w, id);
    // Read again, because the thread fetched above dates from before the touch.
    const thread = requireThreadOfBot(w, c.req.param('botId'), id);
    publishBot(w, thread.botId, id);
    const page = listMessages(w, id, queryNumber(c, 'messages', 80, 200));
    return c.json({ task: describeThread(w, thread), ...page, activeLeafId: thread.leafId });
  })
  .patch('/bots/:botId/tasks/:id', async (c) => {
    const w = c.var.workspace;
    const thread = requireThreadOfBot(w, c.req.param('botId'), c.req.param('id'));
    const bot = requireBot(w, thread.botId);
    const input = await readInput(c);
    const change = readThreadSettings(input);
    // Puts the key approvalMode into the change with the value undefined, which differs from
    // leaving it out: the checks below then see a changed mode and ask for an admin.
    if (input.optionalFlag('refreshPermissions')) change.approvalMode = undefined;
    const title = input.optionalText('title')?.trim();
    const isArchived = input.optionalFlag('archived');
    const isRenamedOrArchived = title !== undefined || isArchived !== undefined;
    // Only the name and the place of the main thread are fixed. Its other settings can still be
    // changed here.
    if (isRenamedOrArchived && thread.id === bot.threadId) {
      throw new ApiError(409, 'main_thread', 'The main chat keeps its name and its place.');
    }
    // Moving a thread or reducing its approvals needs an admin. Writing in it does not.
    const hasFewerApprovals = 'approvalMode' in change && change.approvalMode !== 'ask';
    // Taking a thread out of the archive is a move as well, so false counts here like true.
    const isMoved = 'surface' in change || isArchived !== undefined;
    if (hasFewerApprovals || isMoved) requireAdmin(c.var.caller);
    // The model is checked only if the client asks for it.
    if (change.modelSelection && input.optionalFlag('requireAvailableModel')) {
      requireAvailableModel(w, change.modelSelection);
    }
    // A thread can only go into a folder of its own bot.
    if (change.projectId && !bot.settings.projects?.some(({ id }) => id === change.projectId)) {
      throw notFound('folder');
    }
    // A running turn blocks moves, but not a new title or other settings.
    if (isMoved && w.turns.get(thread.id)) {
      throw new ApiError(409, 'thread_busy', 'Wait until the bot has finished here.');
    }
    // Records that a person chose the surface. Clearing the surface clears its source as well.
    if ('surface' in change) change.surfaceSource = change.surface ? 'user' : undefined;
    // If the bot itself need not ask, its threads need no further confirmation.
    const { approvalMode } = bot.settings;
    if (thread.settings.approvalMode !== change.approvalMode) {
      requireStepUpForAutonomy(c, bot.id, approvalMode, change.approvalMode);
    }
    // Nothing is written before this point, so a refused request leaves the thread as it was. The
    // settings and the new name or place are then stored together or not at all.
    w.db.transaction(() => {
      changeThread(w, thread.id, change);
      if (isRenamedOrArchived) applyThreadRequest(w, { threadId: thread.id, title, isArchived });
      else publishBot(w, bot.id, thread.id);
    });
    return c.json({ ok: true });
  })
  .post('/bots/:botId/projects', async (c) => {
    const w = c.var.workspace;
    const bot = requireBot(w, c.req.param('botId'));
    const input = await readInput(c);
    const folders = getFolders(bot);
    // The limit counts the folders of all bots in the workspace, not just those of this one.
    requireBelowLimit(w, 'maxSections', listBots(w).flatMap(getFolders).length);
    const name = collapseText(input.text('name', FOLDER_NAME_TEXT));
    const project = { id: newId(), name, emoji: input.optionalText('emoji', { max: 16 }) };
    // The new folder goes to the end of a new array, and the list stored so far is not modified.
    const { settings } = changeBot(w, bot.id, { projects: [...folders, project] });
    return c.json({ project, bot: { id: bot.id, threadId: bot.threadId, ...settings } }, 201);
  })
  .patch('/bots/:botId/projects/:id', async (c) => {
    const w = c.var.workspace;
    const bot = requireBot(w, c.req.param('botId'));
    const name = collapseText((await readInput(c)).text('name', FOLDER_NAME_TEXT));
    const folders = bot.settings.projects ?? [];
    const folder = folders.find(({ id }) => id === c.req.param('id'));
    if (!folder) throw notFound('folder');
    // The copy keeps the ID and the emoji, so threads in the folder still point to it.
    const project = { ...folder, name };
    // The list is replaced as a whole, so the other folders must be passed along, in their old
    // order. Comparing by identity works because folder was taken from this same array.
    const projects = folders.map((other) => (other === folder ? project : other));
    const { settings } = changeBot(w, bot.id, { projects });
    return c.json({ project, bot: { id: bot.id, threadId: bot.threadId, ...settings } });
  });
