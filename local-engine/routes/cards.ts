import { Hono } from 'hono';
import { type Input, queryNumber, readInput } from '../base/http/input';
import { notFound, Refusal } from '../base/http/refusal';
import { allowAsked, describeAllowed } from '../bot/asking/allowedActions';
import { decide, settle, undo } from '../bot/asking/decide';
import { openLogin } from '../bot/tools/guestHome';
import type { ApiEnv, Workspace } from '../context';
import { keepSecret, listSecrets, type SecretKind, shareSecret } from '../homes/safe/secrets';
import { allow, disallow, listDecisions } from '../homes/threads/decisions';
import { changeMessage, findMessage } from '../homes/threads/messages';
import { findRequest, hasAskedFor, needOpenRequest } from '../homes/threads/requests';
import { findThread, findThreadOfBot, needOwnChat } from '../homes/threads/threads';
import { needAdmin } from '../people/access';
import type { SecretRecord } from '../wire';

const ANSWER = { max: 8000, mayBeBlank: true };

const choices = (w: Workspace, kind: SecretKind) => ({
  choices: listSecrets(w, kind).map(({ id, name, site }) => ({ id, name: site ?? name })),
});

function actOnSecret(
  w: Workspace,
  threadId: string,
  messageId: string,
  action: string,
  input: Input,
) {
  const { secret } = findMessage(w, threadId, messageId);
  if (!secret) throw notFound('secret_card');
  if (action === 'resume') return resumeSecret(w, threadId, messageId, secret);
  const request = needOpenRequest(w, threadId, messageId);
  const now = w.clock.now();
  const settled: Record<string, () => Partial<SecretRecord>> = {
    save: () => {
      const name = secret.label ?? 'Secret';
      const value = input.text('value', { max: 20_000 });
      keepSecret(w, { kind: 'secret', name, value, facts: { bots: [request.botId] } });
      return { savedAt: now };
    },
    use: () => {
      shareSecret(w, 'secret', input.text('itemId'), request.botId);
      return { provided: true, resumed: true };
    },
    provided: () => ({ provided: true, resumed: true }),
    dismiss: () => ({ dismissed: true }),
  };
  const change = settled[action]?.();
  if (!change) throw notFound('action');
  settle(w, request, () => ({ secret: { ...secret, ...change } }));
}

function resumeSecret(w: Workspace, threadId: string, id: string, secret: SecretRecord): void {
  const request = findRequest(w, threadId, id);
  if (!request || !secret.provided || secret.resumed) {
    throw new Refusal(409, 'already_decided', 'This request is already over.');
  }
  settle(w, request, () => ({ secret: { ...secret, resumed: true } }));
}

function actOnSignIn(
  w: Workspace,
  threadId: string,
  messageId: string,
  action: string,
  input: Input,
) {
  const { signIn } = findMessage(w, threadId, messageId);
  if (!signIn) throw notFound('sign_in_card');
  const request = needOpenRequest(w, threadId, messageId);
  const usesLogin = action === 'use-login';
  if (usesLogin) openLogin(w, request.botId, input.text('loginId'));
  else if (action !== 'done' && action !== 'cancel') throw notFound('action');
  const change = action === 'cancel' ? { cancelled: true } : { done: true, usesLogin };
  settle(w, request, () => ({ signIn: { ...signIn, ...change } }));
}

export const cards = new Hono<ApiEnv>()
  .post('/threads/:threadId/respond', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const outcome = decide(w, findThread(w, c.req.param('threadId')).id, input.text('requestId'), {
      behavior: input.oneOf('behavior', ['allow', 'deny', 'answer']),
      message: input.optionalText('message', ANSWER),
      always: input.optionalFlag('always'),
    });
    return c.json({ ok: true, outcome });
  })
  .post('/threads/:threadId/undo', async (c) => {
    const w = c.var.workspace;
    const requestId = (await readInput(c)).text('requestId');
    await undo(w, findThread(w, c.req.param('threadId')).id, requestId);
    return c.json({ ok: true });
  })
  .post('/bots/:botId/always-allow', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const botId = c.req.param('botId');
    const [allowKey, threadId] = [input.text('allowKey'), input.optionalText('threadId')];
    // Answering a card for good is a yes; what no card has asked for is a rule.
    if (!hasAskedFor(w, botId, allowKey)) needAdmin(c.var.caller);
    if (threadId) {
      const { id } = findThreadOfBot(w, botId, threadId);
      w.db.transaction(() => allowAsked(w, botId, id, allowKey));
    } else allow(w, botId, allowKey);
    return c.json({ ok: true });
  })
  .get('/bots/:botId/always-allow', (c) =>
    c.json({ allowed: describeAllowed(c.var.workspace, c.req.param('botId')) }),
  )
  .delete('/bots/:botId/always-allow', async (c) => {
    const input = await readInput(c);
    const threadId = input.optionalText('threadId', { mayBeBlank: true });
    disallow(c.var.workspace, c.req.param('botId'), input.text('allowKey'), threadId);
    return c.json({ ok: true });
  })
  .patch('/bots/:botId/cards/:messageId', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { id } = findThreadOfBot(w, c.req.param('botId'), input.text('threadId'));
    const request = needOpenRequest(w, id, c.req.param('messageId'));
    const answered = input.text('answered', ANSWER);
    const isDenied = answered.trim().toLowerCase() === 'deny';
    const permission = { behavior: isDenied ? 'deny' : 'allow' } as const;
    const isPermission = request.kind === 'permission';
    decide(
      w,
      id,
      request.id,
      isPermission ? permission : { behavior: 'answer', message: answered },
    );
    return c.json({ ok: true });
  })
  .get('/decisions', (c) =>
    c.json({ decisions: listDecisions(c.var.workspace, queryNumber(c, 'limit', 200, 1000)) }),
  )
  .get('/bots/:botId/secret-cards/:messageId/saved', (c) =>
    c.json(choices(c.var.workspace, 'secret')),
  )
  .post('/bots/:botId/secret-cards/:messageId/:action', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { botId, messageId, action } = c.req.param();
    const { id } = findThreadOfBot(w, botId, input.text('threadId'));
    w.db.transaction(() => actOnSecret(w, id, messageId, action, input));
    return c.json({ ok: true });
  })
  .get('/bots/:botId/sign-in-cards/:messageId/saved-logins', (c) =>
    c.json(choices(c.var.workspace, 'login')),
  )
  .post('/bots/:botId/sign-in-cards/:messageId/:action', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { botId, messageId, action } = c.req.param();
    const { id } = findThreadOfBot(w, botId, input.text('threadId'));
    w.db.transaction(() => actOnSignIn(w, id, messageId, action, input));
    return c.json({ ok: true });
  })
  .post('/threads/:threadId/messages/:messageId/reactions', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const emoji = input.oneOf('emoji', ['👍', '👎', '❤️', '😂', '🎉', '👀']);
    const isOn = input.flag('on');
    const { threadId, messageId } = c.req.param();
    needOwnChat(w, threadId);
    const message = changeMessage(w, threadId, messageId, ({ reactions = [] }) => {
      const others = reactions.filter((one) => one.by !== 'user' || (!isOn && one.emoji !== emoji));
      const mine = { emoji, by: 'user', at: w.clock.now() };
      return { reactions: isOn ? [...others, mine] : others };
    });
    return c.json({ message });
  });
