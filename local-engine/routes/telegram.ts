/*
 * Signs people in from a Telegram Mini App and links a Telegram user to an account. The app posts
 * its launch data: a linked user gets a session cookie, an unknown one the answer link_required
 * with the details for linking. A signed-in browser then previews that link by its code and
 * completes it, after which the app can sign in.
 */
import { type Context, Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import { remoteAddressOf, userAgentOf } from '../base/http/remoteAddress';
import type { ApiEnv, Engine, Workspace } from '../context';
import { type Caller, framedSessionCookie, noteOpenedHere } from '../people/sessions';
import { readLaunch } from '../people/telegramLaunch';
import {
  findLinkedUser,
  linkTelegram,
  signInByTelegram,
  startTelegramLink,
} from '../people/telegramSignIn';

const protocolVersion = 'tma_bridge_v1';

/**
 * Gives the token or ends the request with 501, so callers need no check of their own.
 */
function requireBotToken({ settings }: Engine): string {
  if (settings.telegramBot) return settings.telegramBot;
  throw new ApiError(501, 'telegram_off', 'This Tolva is not connected to a Telegram bot.');
}

/** Called by the Mini App in Telegram, before anybody is signed in. */
export const telegramSignIn = new Hono<ApiEnv>().post('/auth/telegram-miniapp', async (c) => {
  const w = c.var.workspace;
  const botToken = requireBotToken(w);
  // A blank value is let through on purpose: readLaunch judges it like other launch data, instead
  // of the input check rejecting it.
  const initData = (await readInput(c)).text('initData', { max: 16_384, mayBeBlank: true });
  // The time comes from the clock of the engine, not from the system, so tests can move it.
  const user = readLaunch(initData, botToken, w.clock.now());
  if (!user) throw new ApiError(401, 'bad_launch', 'Telegram did not confirm this sign-in.');
  const opened = signInByTelegram(w, user, userAgentOf(c));
  if (!opened) {
    // Not being linked is an expected outcome, so this is a normal answer and sets no cookie.
    return c.json({ status: 'link_required', protocolVersion, ...startTelegramLink(w, user) });
  }
  // The page never receives the token. The cookie also opens event streams, which cannot send
  // headers.
  noteOpenedHere(c, opened.id);
  c.header('set-cookie', framedSessionCookie(w, opened.token));
  return c.json({ status: 'ok', protocolVersion });
});

/**
 * Runs one attempt with a link code for the preview and for the completion alike. Both count
 * against the same limiter under the remote address, so guesses cannot be spread over the two
 * routes.
 */
async function tryLinkCode<Result>(
  c: Context<ApiEnv>,
  use: (w: Workspace, caller: Caller, code: string) => Result,
): Promise<Result> {
  const { workspace: w, caller } = c.var;
  requireBotToken(w);
  const code = (await readInput(c)).text('linkCode', { max: 64 });
  // The work is handed over as a function, which leaves it to the limiter whether it runs at all.
  return w.rateLimiter.attemptLongCode(remoteAddressOf(c), () => use(w, caller, code));
}

/** Called by a browser in which the owner of the account is signed in. */
export const telegramLink = new Hono<ApiEnv>()
  .get('/auth/telegram-miniapp/link', (c) =>
    c.json({ available: c.var.workspace.settings.telegramBot !== undefined }),
  )
  .post('/auth/telegram-miniapp/link/preview', async (c) => {
    // Picks two fields, so that anything else known about the Telegram user stays in the engine.
    const { username, firstName } = await tryLinkCode(c, findLinkedUser);
    return c.json({ username, firstName });
  })
  .post('/auth/telegram-miniapp/link/complete', async (c) => {
    await tryLinkCode(c, linkTelegram);
    return c.json({ status: 'linked' });
  });
