import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { type Context, Hono } from 'hono';
import { ApiError, BadInput } from '../base/http/apiError';
import { readForm, readInput } from '../base/http/input';
import { translate } from '../base/texts/language';
import type { ApiEnv, Workspace } from '../context';
import { requireBrowser } from '../integrations/browser/browserSettings';
import { saveScreenshot } from '../integrations/browser/saveScreenshot';
import { clampViewportSize, runViewerAction } from '../integrations/browser/viewerActions';
import { isSignedIn } from '../people/sessions';
import { requireBot } from '../workspaces/bots/bots';
import {
  findFile,
  findFileByPath,
  listUnsentFiles,
  readFileLimits,
  removeFile,
} from '../workspaces/files/files';
import { changeMessage, listMessages, requireMessage } from '../workspaces/threads/messages';
import { requireThreadOfBot } from '../workspaces/threads/threads';
import { sendFile } from './files';

const MAX_FILES = 20;

function requireBotBrowser(c: Context<ApiEnv, '/bots/:botId/*'>) {
  const w = c.var.workspace;
  const { id } = requireBot(w, c.req.param('botId'));
  requireBrowser(w, id);
  return w.browsers.getOrCreate(w, id);
}

/** Translates the message of an error, because the client shows it to people. */
async function translateErrors<Result>(
  w: Workspace,
  work: () => Result | Promise<Result>,
): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    if (!(error instanceof ApiError) || error instanceof BadInput) throw error;
    throw new ApiError(error.status, error.code, translate(w, error.message));
  }
}

export const browser = new Hono<ApiEnv>()
  .get('/bots/:botId/browser/live', async (c) => {
    const { workspace: w, caller } = c.var;
    const browser = requireBotBrowser(c);
    if (!browser.hasPage) {
      throw new ApiError(404, 'no_page', 'The browser opens as soon as the bot visits a site.');
    }
    const [width, height] = [Number(c.req.query('width')), Number(c.req.query('height'))];
    const connection = {
      response: c.env.outgoing,
      isAllowed: () => isSignedIn(w, caller),
    };
    const size = width > 0 && height > 0 ? clampViewportSize(width, height) : undefined;
    await translateErrors(w, () =>
      browser.watch(connection, { resume: c.req.query('resume'), size }),
    );
    return RESPONSE_ALREADY_SENT;
  })
  .post('/bots/:botId/browser/action', async (c) => {
    const browser = requireBotBrowser(c);
    const input = await readInput(c);
    const viewer = browser.viewers.find(input.text('viewerId'));
    await translateErrors(c.var.workspace, () => runViewerAction(browser, viewer, input));
    return c.json({ ok: true });
  })
  .post('/bots/:botId/browser/upload', async (c) => {
    const browser = requireBotBrowser(c);
    const form = await readForm(c, readFileLimits(c.var.workspace).file);
    const files = (form?.getAll('file') ?? []).filter((one) => one instanceof File);
    const uploads = files.slice(0, MAX_FILES).map((one) => ({
      name: one.name,
      content: one.stream() as unknown as AsyncIterable<Uint8Array>,
    }));
    const { active } = await browser.open();
    await browser.uploadFiles(active, uploads, c.req.query('chooser'));
    return c.json({ ok: true });
  })
  .get('/bots/:botId/browser/download/:id', (c) => {
    const w = c.var.workspace;
    const { botId, id } = c.req.param();
    const file = findFile(w, id);
    return sendFile(c, file?.botId === botId ? file : undefined, 'attachment');
  })
  // For screens that show a screenshot instead of the live browser.
  .post('/bots/:botId/computer/control', async (c) => {
    const isWanted = (await readInput(c)).oneOf('action', ['take', 'release']) === 'take';
    return c.json({ held: await requireBotBrowser(c).setPersonControl(isWanted) });
  })
  .post('/bots/:botId/computer/screenshot', async (c) => {
    const w = c.var.workspace;
    const browser = requireBotBrowser(c);
    const { id: botId } = requireBot(w, c.req.param('botId'));
    const { id: threadId } = requireThreadOfBot(w, botId, c.req.query('threadId') ?? '');
    const { messages } = listMessages(w, threadId, 500);
    const screenMessage = messages.findLast(({ kind }) => kind === 'screen');
    if (!screenMessage || !browser.hasPage) {
      throw new ApiError(409, 'no_page', 'The browser has no page open.');
    }
    const picture = await saveScreenshot(w, botId, (await browser.open()).active);
    const [old] = requireMessage(w, threadId, screenMessage.id).attachments ?? [];
    changeMessage(w, threadId, screenMessage.id, () => ({ attachments: [picture] }));
    // Deletes the old screenshot unless another message uses it, for example in a copy of the
    // thread.
    const unusedFile = listUnsentFiles(w, botId).find(({ path }) => path === old?.path);
    if (unusedFile) await removeFile(w, unusedFile);
    return c.json({ ok: true });
  })
  .get('/threads/:threadId/messages/:messageId/image', (c) => {
    const w = c.var.workspace;
    const { threadId, messageId } = c.req.param();
    const path = requireMessage(w, threadId, messageId).attachments?.[0]?.path ?? '';
    const answer = sendFile(c, findFileByPath(w, path), 'inline');
    // A new screenshot has the same address as the old one, so the browser must ask for it again.
    answer.headers.set('cache-control', 'private, no-cache');
    return answer;
  });
