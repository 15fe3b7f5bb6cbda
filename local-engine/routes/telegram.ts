import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import { agentOf, senderOf } from '../base/http/sender';
import type { ApiEnv, Engine } from '../context';
import { framedSessionCookie } from '../people/sessions';
import { readLaunch } from '../people/telegramLaunch';
import { linkTelegram, signInByTelegram, startTelegramLink } from '../people/telegramSignIn';

const protocolVersion = 'tma_bridge_v1';

function needBot({ settings }: Engine): string {
  if (settings.telegramBot) return settings.telegramBot;
  throw new Refusal(501, 'telegram_off', 'This Tolva is not connected with a bot of Telegram.');
}

/** The side of the Mini App, on which nobody is signed in yet. */
export const telegramSignIn = new Hono<ApiEnv>().post('/auth/telegram-miniapp', async (c) => {
  const w = c.var.workspace;
  const botToken = needBot(w);
  const initData = (await readInput(c)).text('initData', { max: 16_384, mayBeBlank: true });
  const user = readLaunch(initData, botToken, w.clock.now());
  if (!user) throw new Refusal(401, 'bad_launch', 'Telegram did not confirm this sign-in.');
  const opened = signInByTelegram(w, user, agentOf(c));
  if (!opened) {
    return c.json({ status: 'link_required', protocolVersion, ...startTelegramLink(w, user) });
  }
  // The page never sees the token: the cookie also opens its streams, which can carry no header.
  c.header('set-cookie', framedSessionCookie(w, opened.token));
  return c.json({ status: 'ok', protocolVersion });
});

/** The side of the browser in which the owner of the account is signed in. */
export const telegramLink = new Hono<ApiEnv>()
  .get('/auth/telegram-miniapp/link', (c) =>
    c.json({ available: c.var.workspace.settings.telegramBot !== undefined }),
  )
  .post('/auth/telegram-miniapp/link/complete', async (c) => {
    const { workspace: w, caller } = c.var;
    needBot(w);
    const code = (await readInput(c)).text('linkCode', { max: 64 });
    w.tries.longCode(senderOf(c), () => linkTelegram(w, caller, code));
    return c.json({ status: 'linked' });
  });
