/*
 * Handles a person's answers to what bots ask in their threads, along with standing permissions,
 * undo and reactions. Permission requests and questions go to `decide`. Answers to secret and
 * sign-in cards run in one transaction: the message must carry the card, the chosen action does
 * its work, and `settleRequest` stores the changed card. The card routes resolve the thread
 * through the bot in the path first, so that a bot id and a thread id that don't belong together
 * are turned down before anything is written.
 */
import { Hono } from 'hono';
import { ApiError, notFound } from '../base/http/apiError';
import { type Input, queryNumber, readInput } from '../base/http/input';
import { allowPendingAction, describeAllowedActions } from '../bot/approvals/approvalScope';
import { type Decision, decide, settleRequest } from '../bot/approvals/decide';
import { undoAction } from '../bot/approvals/undoAction';
import { allowLogin } from '../bot/tools/guestAccess';
import type { ApiEnv, Workspace } from '../context';
import { requireAdmin } from '../people/access';
import type { SecretRecord } from '../wire';
import { allowAction, disallowAction } from '../workspaces/threads/allowedActions';
import { listDecisions } from '../workspaces/threads/decisionLog';
import { changeMessage, requireMessage } from '../workspaces/threads/messages';
import {
  requireThread,
  requireThreadOfBot,
  requireWritableThread,
} from '../workspaces/threads/threads';
import {
  findRequest,
  hasAskedForAction,
  requireOpenRequest,
} from '../workspaces/threads/userRequests';
import {
  allowSecretForBot,
  listSecrets,
  type SecretKind,
  saveSecret,
} from '../workspaces/vault/secrets';

/**
 * Shared by both routes that take a free-text answer, so the same limit holds whichever one a
 * client uses.
 */
const ANSWER_TEXT = { max: 8000, mayBeBlank: true };

/**
 * Passes on only the id and a display name, so no secret value reaches the client. The site wins
 * over the name, and the name is used only if the site is null or undefined.
 */
const listChoices = (w: Workspace, kind: SecretKind) => ({
  choices: listSecrets(w, kind).map(({ id, name, site }) => ({ id, name: site ?? name })),
});

function answerSecretCard(
  w: Workspace,
  threadId: string,
  messageId: string,
  action: string,
  input: Input,
) {
  const { secret } = requireMessage(w, threadId, messageId);
  if (!secret) throw notFound('secret_card');
  // Branches off before `requireOpenRequest`, because `resumeAfterSecret` looks the request up
  // with `findRequest` and applies its own conditions.
  if (action === 'resume') return resumeAfterSecret(w, threadId, messageId, secret);
  const request = requireOpenRequest(w, threadId, messageId);
  const now = w.clock.now();
  // The entries are functions so that only the chosen action reads its input and writes. With
  // plain values, `dismiss` would also demand a `value` and save it.
  const settled: Record<string, () => Partial<SecretRecord>> = {
    save: () => {
      const name = secret.label ?? 'Secret';
      const value = input.text('value', { max: 20_000 });
      // The new secret is tied to the bot that asked. Its name comes from the card's label, not
      // from the client.
      saveSecret(w, { kind: 'secret', name, value, facts: { bots: [request.botId] } });
      // The card records only the time. The value itself goes to `saveSecret` and never becomes
      // part of the message.
      return { savedAt: now };
    },
    use: () => {
      allowSecretForBot(w, 'secret', input.text('itemId'), request.botId);
      return { provided: true, resumed: true };
    },
    provided: () => ({ provided: true, resumed: true }),
    dismiss: () => ({ dismissed: true }),
  };
  // The action does its work here, before the request is settled, so input that fails to read
  // leaves the request as it was.
  const change = settled[action]?.();
  if (!change) throw notFound('action');
  settleRequest(w, request, () => ({ secret: { ...secret, ...change } }));
}

/**
 * Lets a request go on once its secret is marked as provided, and only once: a card with
 * `provided: true` gains `resumed: true`, and a second call gets the 409. Cards answered with
 * `use` or `provided` already carry both marks, so they can't be resumed again either.
 */
function resumeAfterSecret(w: Workspace, threadId: string, id: string, secret: SecretRecord): void {
  const request = findRequest(w, threadId, id);
  if (!request || !secret.provided || secret.resumed) {
    throw new ApiError(409, 'already_decided', 'This request has already ended.');
  }
  settleRequest(w, request, () => ({ secret: { ...secret, resumed: true } }));
}

function answerSignInCard(
  w: Workspace,
  threadId: string,
  messageId: string,
  action: string,
  input: Input,
) {
  const { signIn } = requireMessage(w, threadId, messageId);
  if (!signIn) throw notFound('sign_in_card');
  const request = requireOpenRequest(w, threadId, messageId);
  const usesLogin = action === 'use-login';
  // Access to the login is granted before the card is settled. The other branch turns down unknown
  // actions before anything changes.
  if (usesLogin) allowLogin(w, request, input.text('loginId'));
  else if (action !== 'done' && action !== 'cancel') throw notFound('action');
  // `use-login` gives `{ done: true, usesLogin: true }`, `done` gives the same with `usesLogin:
  // false`, and `cancel` sets only `cancelled`.
  const change = action === 'cancel' ? { cancelled: true } : { done: true, usesLogin };
  settleRequest(w, request, () => ({ signIn: { ...signIn, ...change } }));
}

export const cards = new Hono<ApiEnv>()
  .post('/threads/:threadId/respond', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    // The client's `always` flag arrives as `inThisChat`, so here it concerns this thread alone. A
    // rule for the whole bot is made by posting to `always-allow` without a thread id.
    const outcome = decide(
      w,
      requireThread(w, c.req.param('threadId')).id,
      input.text('requestId'),
      {
        behavior: input.oneOf('behavior', ['allow', 'deny', 'answer']),
        message: input.optionalText('message', ANSWER_TEXT),
        inThisChat: input.optionalFlag('always'),
      },
    );
    return c.json({ ok: true, outcome });
  })
  .post('/threads/:threadId/undo', async (c) => {
    const w = c.var.workspace;
    const requestId = (await readInput(c)).text('requestId');
    await undoAction(w, requireThread(w, c.req.param('threadId')).id, requestId);
    return c.json({ ok: true });
  })
  .post('/bots/:botId/always-allow', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const botId = c.req.param('botId');
    const [allowKey, threadId] = [input.text('allowKey'), input.optionalText('threadId')];
    // Clients may always allow what a card has asked for. Any other rule needs an admin.
    if (!hasAskedForAction(w, botId, allowKey)) requireAdmin(c.var.caller);
    // With a thread id the rule is limited to that thread, which must belong to this bot. Without
    // one it holds for the bot. The admin check above covers both cases.
    if (threadId) {
      const { id } = requireThreadOfBot(w, botId, threadId);
      w.db.transaction(() => allowPendingAction(w, botId, id, allowKey));
    } else allowAction(w, botId, allowKey);
    return c.json({ ok: true });
  })
  .get('/bots/:botId/always-allow', (c) =>
    c.json({ allowed: describeAllowedActions(c.var.workspace, c.req.param('botId')) }),
  )
  .delete('/bots/:botId/always-allow', async (c) => {
    const input = await readInput(c);
    // May be blank here, unlike in the route that adds a rule. What was read goes on to
    // `disallowAction` unchanged.
    const threadId = input.optionalText('threadId', { mayBeBlank: true });
    disallowAction(c.var.workspace, c.req.param('botId'), input.text('allowKey'), threadId);
    return c.json({ ok: true });
  })
  .patch('/bots/:botId/cards/:messageId', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { id } = requireThreadOfBot(w, c.req.param('botId'), input.text('threadId'));
    const request = requireOpenRequest(w, id, c.req.param('messageId'));
    const answered = input.text('answered', ANSWER_TEXT);
    // Only the comparison uses this trimmed, lower-case copy. "Allow " on a permission card
    // becomes `{ behavior: 'allow' }`, while on any other kind of card the text goes on as the
    // message in the person's own spelling.
    const option = answered.trim().toLowerCase();
    // On a permission card only the two options count. `decide` rejects any other answer.
    const decision: Decision =
      request.kind === 'permission' && (option === 'allow' || option === 'deny')
        ? { behavior: option }
        : { behavior: 'answer', message: answered };
    decide(w, id, request.id, decision);
    return c.json({ ok: true });
  })
  .get('/decisions', (c) =>
    c.json({ decisions: listDecisions(c.var.workspace, queryNumber(c, 'limit', 200, 1000)) }),
  )
  .get('/bots/:botId/secret-cards/:messageId/saved', (c) =>
    c.json(listChoices(c.var.workspace, 'secret')),
  )
  .post('/bots/:botId/secret-cards/:messageId/:action', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { botId, messageId, action } = c.req.param();
    const { id } = requireThreadOfBot(w, botId, input.text('threadId'));
    // Saving or sharing the secret and settling the request succeed or fail together. The body is
    // read beforehand because the callback runs synchronously.
    w.db.transaction(() => answerSecretCard(w, id, messageId, action, input));
    return c.json({ ok: true });
  })
  .get('/bots/:botId/sign-in-cards/:messageId/saved-logins', (c) =>
    c.json(listChoices(c.var.workspace, 'login')),
  )
  .post('/bots/:botId/sign-in-cards/:messageId/:action', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const { botId, messageId, action } = c.req.param();
    const { id } = requireThreadOfBot(w, botId, input.text('threadId'));
    // One transaction again, so a login isn't shared for a request that then fails to settle.
    w.db.transaction(() => answerSignInCard(w, id, messageId, action, input));
    return c.json({ ok: true });
  })
  .post('/threads/:threadId/messages/:messageId/reactions', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const emoji = input.oneOf('emoji', ['👍', '👎', '❤️', '😂', '🎉', '👀']);
    const isOn = input.flag('on');
    const { threadId, messageId } = c.req.param();
    requireWritableThread(w, threadId);
    const message = changeMessage(w, threadId, messageId, ({ reactions = [] }) => {
      // A person has at most one reaction per message. Switching 🎉 on drops their earlier 👍 and
      // adds 🎉 with a new time. Switching 🎉 off removes only 🎉, so a 👍 stays. Reactions by anyone
      // else are kept in both cases.
      const others = reactions.filter((one) => one.by !== 'user' || (!isOn && one.emoji !== emoji));
      const mine = { emoji, by: 'user', at: w.clock.now() };
      return { reactions: isOn ? [...others, mine] : others };
    });
    return c.json({ message });
  });
