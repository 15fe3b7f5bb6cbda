import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { type Context, Hono } from 'hono';
import { readInput } from '../base/http/input';
import { BadInput, Refusal } from '../base/http/refusal';
import { phrase } from '../base/words/language';
import type { ApiEnv, Workspace } from '../context';
import { findBot } from '../homes/bots/bots';
import { findFile, findFileByPath, listUnsentFiles, removeFile } from '../homes/files/files';
import { changeMessage, findMessage, pageOfMessages } from '../homes/threads/messages';
import { findThreadOfBot } from '../homes/threads/threads';
import { isSignedIn } from '../people/sessions';
import { needBrowser } from '../reach/browser/access';
import { act, readSize } from '../reach/browser/actions';
import { takePicture } from '../reach/browser/pictures';
import { sendFile } from './files';

const MOST_FILES = 20;

/** The browser of the bot in the path, if it may have one. */
function browserIn(c: Context<ApiEnv, '/bots/:botId/*'>) {
  const w = c.var.workspace;
  const { id } = findBot(w, c.req.param('botId'));
  needBrowser(w, id);
  return w.browsers.of(w, id);
}

/** People read why something did not work, so it is said in their language. */
async function inWords<Result>(
  w: Workspace,
  work: () => Result | Promise<Result>,
): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    if (!(error instanceof Refusal) || error instanceof BadInput) throw error;
    throw new Refusal(error.status, error.code, phrase(w, error.message));
  }
}

export const browser = new Hono<ApiEnv>()
  .get('/bots/:botId/browser/live', async (c) => {
    const { workspace: w, caller } = c.var;
    const browser = browserIn(c);
    if (!browser.hasPage) {
      throw new Refusal(404, 'no_page', 'The browser opens as soon as the bot visits a site.');
    }
    const [width, height] = [Number(c.req.query('width')), Number(c.req.query('height'))];
    const line = {
      response: c.env.outgoing,
      isWelcome: () => isSignedIn(w, caller),
    };
    const size = width > 0 && height > 0 ? readSize(width, height) : undefined;
    await inWords(w, () => browser.watch(line, { resume: c.req.query('resume'), size }));
    return RESPONSE_ALREADY_SENT;
  })
  .post('/bots/:botId/browser/action', async (c) => {
    const browser = browserIn(c);
    const input = await readInput(c);
    const viewer = browser.viewers.find(input.text('viewerId'));
    await inWords(c.var.workspace, () => act(browser, viewer, input));
    return c.json({ ok: true });
  })
  .post('/bots/:botId/browser/upload', async (c) => {
    const browser = browserIn(c);
    const { file = [] } = await c.req.parseBody({ all: true });
    const files = [file].flat().filter((one) => one instanceof File);
    const given = files.slice(0, MOST_FILES).map((one) => ({
      name: one.name,
      content: one.stream() as unknown as AsyncIterable<Uint8Array>,
    }));
    const { active } = await browser.open();
    await browser.giveFiles(active, given, c.req.query('chooser'));
    return c.json({ ok: true });
  })
  .get('/bots/:botId/browser/download/:id', (c) => {
    const w = c.var.workspace;
    const { botId, id } = c.req.param();
    const file = findFile(w, id);
    return sendFile(c, file?.botId === botId ? file : undefined, 'attachment');
  })
  // Screens that show a picture instead of the live browser.
  .post('/bots/:botId/computer/control', async (c) => {
    const isWanted = (await readInput(c)).oneOf('action', ['take', 'release']) === 'take';
    return c.json({ held: await browserIn(c).hold(isWanted) });
  })
  .post('/bots/:botId/computer/screenshot', async (c) => {
    const w = c.var.workspace;
    const browser = browserIn(c);
    const { id: botId } = findBot(w, c.req.param('botId'));
    const { id: threadId } = findThreadOfBot(w, botId, c.req.query('threadId') ?? '');
    const { messages } = pageOfMessages(w, threadId, 500);
    const shown = messages.findLast(({ kind }) => kind === 'screen');
    if (!shown || !browser.hasPage) {
      throw new Refusal(409, 'no_page', 'The browser has no page open.');
    }
    const picture = await takePicture(w, botId, (await browser.open()).active);
    const [old] = findMessage(w, threadId, shown.id).attachments ?? [];
    changeMessage(w, threadId, shown.id, () => ({ attachments: [picture] }));
    // A copy of the thread may still show it.
    const unseen = listUnsentFiles(w, botId).find(({ path }) => path === old?.path);
    if (unseen) await removeFile(w, unseen);
    return c.json({ ok: true });
  })
  .get('/threads/:threadId/messages/:messageId/image', (c) => {
    const w = c.var.workspace;
    const { threadId, messageId } = c.req.param();
    const path = findMessage(w, threadId, messageId).attachments?.[0]?.path ?? '';
    const answer = sendFile(c, findFileByPath(w, path), 'inline');
    // A fresh picture stands under the same address.
    answer.headers.set('cache-control', 'private, no-cache');
    return answer;
  });
