/*
 * Carries out orders that tests send as JSON to a single POST route. The field `do` picks a
 * function from the `actions` table, and that function gets the workspace, the parsed input and
 * the `TestRules` that were handed to `control`. It reads the further fields it needs from the
 * input itself. Whatever fields it returns are spread into the reply next to `ok: true`. Some
 * orders change the rules, while others act on the workspace: they let a bot speak or ask, move
 * the clock, or add sample data.
 */
import { type Context, Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import { BadInput, notFound } from '../base/http/refusal';
import { askToConfirm } from '../bot/asking/permission';
import type { Turn } from '../bot/turn/turn';
import { type ApiEnv, type Engine, type Workspace, workspaceOf } from '../context';
import { findBot, publishBot } from '../homes/bots/bots';
import { addMessage, type NewMessage } from '../homes/threads/messages';
import { createThread, findThreadOfBot } from '../homes/threads/threads';
import { identify } from '../people/identify';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { askForPerson } from '../reach/computers/handovers';
import { reportMac } from '../reach/computers/macs';
import { changeAllowance } from '../reach/starter/allowance';
import { confirmGrant } from '../sharing/manage';
import type { TestRules } from '../testRules';
import { fillThread } from './fill';
import { populate } from './populate';

const DAY = 24 * 3600_000;
/**
 * The result is `unknown` because the actions give back different things. The route spreads it
 * without awaiting it, so an action has to return its fields directly: the fields of a promised
 * value would not reach the reply.
 */
type Action = (w: Workspace, input: Input, rules: TestRules) => unknown;

/**
 * Builds one rule for two orders. An answer needs `status` and takes any `body`, a delay needs
 * `ms`, and the part that was not ordered stays undefined. Without `times` the rule gets 1.
 */
function addRule(input: Input, rules: TestRules, wanted: 'answer' | 'delay'): void {
  const isAnswer = wanted === 'answer';
  rules.add({
    path: input.text('path', { max: 2000 }),
    method: input.optionalText('method'),
    times: input.optionalNumber('times', 1) ?? 1,
    delayMs: isAnswer ? undefined : input.number('ms', 0, DAY),
    answer: isAnswer
      ? { status: input.number('status', 0, 599), body: input.fields.body }
      : undefined,
    isAfterwards: input.optionalFlag('after'),
  });
}

/** Answers as if the bot had come up with exactly this message. */
function say(w: Workspace, input: Input) {
  const bot = findBot(w, input.text('botId'));
  const threadId = input.optionalText('threadId') ?? bot.threadId;
  findThreadOfBot(w, bot.id, threadId);
  const parts = input.record('message').fields as Partial<NewMessage>;
  // The spread follows the default role, so a role inside the sent message wins over 'bot'. The
  // text is set last, which turns a missing text into an empty one.
  const message = { role: 'bot' as const, ...parts, text: parts.text ?? '' };
  // With `stream`, a turn is started whose script returns the message at once, and the test gets
  // the turn's id. Without it, the message is stored right here and returned itself.
  if (input.optionalFlag('stream')) {
    const { role: _, ...answer } = message;
    return { turnId: w.turns.begin(w, bot.id, threadId, async () => answer).id };
  }
  const said = addMessage(w, threadId, message);
  publishBot(w, bot.id, threadId);
  return { message: said };
}

/** Lets a bot ask for a change at a service that the test plays. */
function askForChange(w: Workspace, input: Input) {
  const bot = findBot(w, input.text('botId'));
  const request = {
    serviceId: input.text('serviceId'),
    endpointId: input.text('endpointId'),
    method: input.optionalText('method') ?? 'POST',
    url: input.text('url'),
    params: input.fields.params,
    riskTier: input.optionalText('riskTier') ?? 'standard',
    playedAt: input.text('playedAt'),
  };
  // `serviceName` is read inside the async script, unlike the fields of `request`. If reading it
  // throws, the script's promise rejects instead of this function throwing.
  const script = async (turn: Turn) => askToConfirm(turn, input.text('serviceName'), request);
  return { turnId: w.turns.begin(w, bot.id, bot.threadId, script).id };
}

function fill(w: Workspace, input: Input) {
  const bot = findBot(w, input.text('botId'));
  const wanted = input.optionalText('threadId');
  const thread = wanted
    ? findThreadOfBot(w, bot.id, wanted)
    : createThread(w, { botId: bot.id, title: 'A long conversation' });
  fillThread(w, thread.id, input.number('count', 1, 100_000));
  publishBot(w, bot.id, thread.id);
  return { threadId: thread.id };
}

/** Lets a bot on a played computer need its user, or the guard stop one of its routines. */
function playTrouble(w: Workspace, input: Input) {
  const computer = w.playedComputers.find(w.accountId, input.text('computerId'));
  if (!computer) throw notFound('computer');
  if (input.oneOf('trouble', ['person', 'spending']) === 'person') {
    return { handoverId: askForPerson(w, computer).id };
  }
  computer.isOverspending = true;
  return {};
}

/**
 * The keys are the values that `do` accepts. The refusal of an unknown order lists them from this
 * table, so a new entry appears there by itself.
 */
const actions: Record<string, Action> = {
  'cut-streams': (w, input) => w.events.cut(input.optionalNumber('ms', 0, DAY) ?? 0),
  answer: (_, input, rules) => addRule(input, rules, 'answer'),
  delay: (_, input, rules) => addRule(input, rules, 'delay'),
  reset: (_, __, rules) => rules.clear(),
  'forget-cursor': (w) => w.events.forgetCursors(),
  advance: (w, input) => {
    // The clock moves before the browsers are tidied, so the tidying runs at the new time, which
    // is also what the reply reports.
    w.clock.advance(input.number('ms', 0, 3650 * DAY));
    w.browsers.tidy();
    return { now: w.clock.now() };
  },
  say,
  halt: (w, input) => w.turns.halt.at(input.optionalText('at')),
  'ask-for-change': askForChange,
  fill,
  populate: (w, input) =>
    populate(w, input.number('bots', 1, 400), input.number('threads', 0, 20_000)),
  starter: (w, input) => changeAllowance(w, input.optionalRecord('allowance')?.fields ?? {}),
  'telegram-yes': (w, input) => confirmGrant(w, input.text('grantId')),
  'mac-says': (w, input) => reportMac(w, input.text('deviceId'), input.record('report').fields),
  trouble: playTrouble,
  agents: (w, input) => w.agents.offer(input.optionalOneOf('signIn', ['in-app', 'terminal'])),
};

/** What tests may order. It is only there with `TOLVA_TEST=1`. */
export const control = (engine: Engine, rules: TestRules): Hono<ApiEnv> =>
  new Hono<ApiEnv>().post('/', async (c: Context<ApiEnv>) => {
    const input = await readInput(c, 16 * 1024 * 1024);
    const action = actions[input.text('do')];
    if (!action) throw new BadInput('do', `must be one of: ${Object.keys(actions).join(', ')}`);
    const caller = identify(engine, c);
    // A request without a recognized caller acts on the loopback account.
    const w = workspaceOf(engine, caller?.accountId ?? LOOPBACK_ACCOUNT);
    const result = action(w, input, rules) as object | undefined;
    return c.json({ ok: true, ...result });
  });
