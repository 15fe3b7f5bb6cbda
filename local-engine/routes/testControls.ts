/*
 * Lets tests steer a running engine through a single POST route. The field "do" names an entry in
 * the actions table, and the other fields are its parameters. The handler picks the workspace,
 * runs the action and merges the returned fields into the answer. Some actions write data
 * directly, some start turns with a scripted outcome, and others move the clock or change how
 * later requests are answered.
 */
import { type Context, Hono } from 'hono';
import { BadInput, notFound } from '../base/http/apiError';
import { type Input, readInput } from '../base/http/input';
import { requestConfirmation } from '../bot/approvals/requestApproval';
import type { Turn } from '../bot/turn/turn';
import { type ApiEnv, type Engine, type Workspace, workspaceOf } from '../context';
import { requestHandover } from '../integrations/computers/handovers';
import { reportMac } from '../integrations/computers/macs';
import { changeAllowance } from '../integrations/starter/allowance';
import { authenticate } from '../people/authenticate';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { confirmGrant } from '../sharing/manageSharing';
import type { TestRules } from '../testRules';
import { publishBot, requireBot } from '../workspaces/bots/bots';
import { addMessage, type NewMessage } from '../workspaces/threads/messages';
import { createThread, requireThreadOfBot } from '../workspaces/threads/threads';
import { fillThread } from './fillThread';
import { populateWorkspace } from './populateWorkspace';

const DAY = 24 * 3600_000;
type Action = (w: Workspace, input: Input, rules: TestRules) => unknown;

/**
 * Builds both kinds of rule, which differ in one field: an answer rule carries a status and a
 * body, a delay rule carries milliseconds up to one day. A rule without "times" applies once.
 */
function addRule(input: Input, rules: TestRules, kind: 'answer' | 'delay'): void {
  const isAnswer = kind === 'answer';
  rules.add({
    path: input.text('path', { max: 2000 }),
    method: input.optionalText('method'),
    times: input.optionalNumber('times', 1) ?? 1,
    delayMs: isAnswer ? undefined : input.number('ms', 0, DAY),
    answer: isAnswer
      ? { status: input.number('status', 0, 599), body: input.fields.body }
      : undefined,
    runsRequest: input.optionalFlag('after'),
  });
}

/** Adds exactly this message as if the bot had written it. */
function addBotMessage(w: Workspace, input: Input) {
  const bot = requireBot(w, input.text('botId'));
  const threadId = input.optionalText('threadId') ?? bot.threadId;
  requireThreadOfBot(w, bot.id, threadId);
  // The fields are taken over unchecked, so a test can set properties that have no parameter of
  // their own.
  const parts = input.record('message').fields as Partial<NewMessage>;
  // The order matters: parts may replace the role "bot", while text comes last so that it is a
  // string even if the test gave none.
  const message = { role: 'bot' as const, ...parts, text: parts.text ?? '' };
  if (input.optionalFlag('stream')) {
    // The answer of a turn has no role, so it is taken out here.
    const { role: _, ...answer } = message;
    return { turnId: w.turns.start(w, bot.id, threadId, async () => answer).id };
  }
  // A message added without a turn is not announced by one, so publishBot has to follow.
  const added = addMessage(w, threadId, message);
  publishBot(w, bot.id, threadId);
  return { message: added };
}

/**
 * Starts a turn in the main thread of the bot whose whole script is to ask for confirmation of
 * this request. The caller gets the ID of the turn at once and does not wait for the decision.
 */
function askForChange(w: Workspace, input: Input) {
  const bot = requireBot(w, input.text('botId'));
  const request = {
    serviceId: input.text('serviceId'),
    endpointId: input.text('endpointId'),
    method: input.optionalText('method') ?? 'POST',
    url: input.text('url'),
    params: input.fields.params,
    riskTier: input.optionalText('riskTier') ?? 'standard',
    playedAt: input.text('playedAt'),
  };
  const script = async (turn: Turn) =>
    requestConfirmation(turn, input.text('serviceName'), request);
  return { turnId: w.turns.start(w, bot.id, bot.threadId, script).id };
}

function fill(w: Workspace, input: Input) {
  const bot = requireBot(w, input.text('botId'));
  const requestedThreadId = input.optionalText('threadId');
  // A given thread must belong to the bot. Without one, a new thread is made, so the main
  // conversation is not flooded.
  const thread = requestedThreadId
    ? requireThreadOfBot(w, bot.id, requestedThreadId)
    : createThread(w, { botId: bot.id, title: 'A long conversation' });
  fillThread(w, thread.id, input.number('count', 1, 100_000));
  // Published once after all messages, not once per message: 100,000 messages still cause one call
  // here.
  publishBot(w, bot.id, thread.id);
  return { threadId: thread.id };
}

/**
 * Lets a bot on a simulated computer wait for its user, or marks the computer as overspending,
 * which pauses a routine.
 */
function simulateTrouble(w: Workspace, input: Input) {
  const computer = w.simulatedComputers.find(w.accountId, input.text('computerId'));
  if (!computer) throw notFound('computer');
  if (input.oneOf('trouble', ['person', 'spending']) === 'person') {
    return { handoverId: requestHandover(w, computer).id };
  }
  // Sets a mark on the simulated computer itself. Nothing is reported back, because the effect
  // shows up elsewhere.
  computer.isOverspending = true;
  return {};
}

/**
 * The keys are the values that "do" accepts. What an action returns is spread into the answer, so
 * it should be a plain object or nothing.
 */
const actions: Record<string, Action> = {
  'cut-streams': (w, input) => w.events.cut(input.optionalNumber('ms', 0, DAY) ?? 0),
  // The rules belong to the engine and not to a workspace, so these three actions ignore their
  // first parameter.
  answer: (_, input, rules) => addRule(input, rules, 'answer'),
  delay: (_, input, rules) => addRule(input, rules, 'delay'),
  reset: (_, __, rules) => rules.clear(),
  'forget-cursor': (w) => w.events.forgetCursors(),
  // Moves the clock by up to 3650 days and never backwards. The jump can leave browsers idle for
  // too long, so they are dealt with right away.
  advance: (w, input) => {
    w.clock.advance(input.number('ms', 0, 3650 * DAY));
    w.browsers.closeIdle();
    return { now: w.clock.now() };
  },
  say: addBotMessage,
  // Leaving out "at" passes undefined on to the breakpoint.
  halt: (w, input) => w.turns.breakpoint.set(input.optionalText('at')),
  'ask-for-change': askForChange,
  fill,
  populate: (w, input) =>
    populateWorkspace(w, input.number('bots', 1, 400), input.number('threads', 0, 20_000)),
  // A missing allowance becomes an empty change, not an error.
  starter: (w, input) => changeAllowance(w, input.optionalRecord('allowance')?.fields ?? {}),
  'telegram-yes': (w, input) => confirmGrant(w, input.text('grantId')),
  'mac-says': (w, input) => reportMac(w, input.text('deviceId'), input.record('report').fields),
  trouble: simulateTrouble,
  agents: (w, input) =>
    w.simulatedAgents.enable(input.optionalOneOf('signIn', ['in-app', 'terminal'])),
};

/** Commands for tests. This route exists only with `TOLVA_TEST=1`. */
export const control = (engine: Engine, rules: TestRules): Hono<ApiEnv> =>
  new Hono<ApiEnv>().post('/', async (c: Context<ApiEnv>) => {
    // Allows bodies up to 16 MiB (16 * 1024 * 1024 = 16,777,216 bytes), since messages and reports
    // for tests can be large.
    const input = await readInput(c, 16 * 1024 * 1024);
    const action = actions[input.text('do')];
    if (!action) throw new BadInput('do', `must be one of: ${Object.keys(actions).join(', ')}`);
    const caller = authenticate(engine, c);
    // A test need not sign in: without a caller, the action works on the loopback account.
    const w = workspaceOf(engine, caller?.accountId ?? LOOPBACK_ACCOUNT);
    // The result is not awaited. Actions must return their fields directly, because spreading a
    // promise adds none of them.
    const result = action(w, input, rules) as object | undefined;
    return c.json({ ok: true, ...result });
  });
