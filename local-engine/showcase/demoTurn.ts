/*
 * Answers a visitor's message in a demo as a stream of server-sent events. A new message uses up
 * one free turn and starts the bot; one that was sent before under the same request id just opens
 * a stream that replays its answer. Frames from the workspace's event stream are translated into
 * the few events a demo page needs: status, delta, card, done and error. The last two end the
 * stream.
 */
import type { ServerResponse } from 'node:http';
import { ApiError } from '../base/http/apiError';
import { newId } from '../base/ids';
import { type Language, translate } from '../base/texts/language';
import { receiveMessage } from '../bot/turn/receiveMessage';
import type { Engine, Workspace } from '../context';
import { SharingError } from '../sharing/sharingErrors';
import type { Frame, MessageRecord, RuntimeRecord } from '../wire';
import { findMessageBySendId, listMessages } from '../workspaces/threads/messages';
import { createDailyLimitError, MAX_DEMO_TURNS } from './demoLimits';
import { type Demo, requireDemo, requireDemoBot } from './demos';

export interface DemoMessage {
  demoId: string;
  /** An idempotency key: a message that is sent again with the same key is answered once. */
  requestId: string;
  text: string;
  language: Language;
}

/**
 * Checks and counts in a single statement, so two messages cannot both take the last turn. With a
 * limit of 3, a demo at 2 goes to 3, while at 3 no row matches and the message is refused.
 */
function useFreeTurn(engine: Engine, demoId: string): void {
  const sql = 'UPDATE demos SET turns = turns + 1 WHERE id = ? AND turns < ?';
  if (engine.db.run(sql, demoId, MAX_DEMO_TURNS) > 0) return;
  const text = 'The free messages of this demo are used up. Sign in to continue.';
  throw new ApiError(429, 'ERR_DEMO_TURNS_EXCEEDED', text);
}

/**
 * Returns the request id of the question that the bot is answering now. A visitor who has
 * reloaded the page sends the question again with it, and gets the same answer.
 */
export function findRunningRequestId(engine: Engine, demo: Demo): string | undefined {
  const { w, threadId } = requireDemoBot(engine, demo);
  if (!w.turns.get(threadId)) return undefined;
  return listMessages(w, threadId, 1).messages.at(-1)?.sendId;
}

/** Returns the answer to a message that the client has sent again because its connection broke. */
function replayAnswer(w: Workspace, threadId: string, messageId: string): Frame[] {
  // While the turn runs, its events so far are replayed. After that, the answer is rebuilt from
  // the stored messages.
  if (w.turns.get(threadId)) return w.turns.replayEvents(w.accountId);
  const { messages } = listMessages(w, threadId, 100);
  const isAsked = ({ id }: MessageRecord) => id === messageId;
  const answers = messages
    .slice(messages.findIndex(isAsked) + 1)
    .filter(({ role }) => role === 'bot');
  const toFrame = (event: Pick<RuntimeRecord, 'type' | 'streamKind' | 'delta'>): Frame => ({
    kind: 'runtime',
    event: { eventId: newId(), threadId, ...event },
  });
  // Each stored answer goes out as one large delta, followed by its message frame, which brings
  // back the buttons of a question. A question with no answer ends in an error, so the client is
  // not left waiting.
  return [
    ...answers.flatMap((message): Frame[] => [
      toFrame({ type: 'content.delta', streamKind: 'assistant_text', delta: message.text }),
      { kind: 'message', threadId, message },
    ]),
    toFrame({ type: answers.length > 0 ? 'turn.completed' : 'runtime.error' }),
  ];
}

/**
 * JSON.stringify escapes line breaks inside the text, so the data always fits on one line, as this
 * event format needs.
 */
const formatEvent = (name: string, data: object): string =>
  `event: ${name}\ndata: ${JSON.stringify(data)}`;

export function answerDemo(engine: Engine, message: DemoMessage, response: ServerResponse): void {
  const { demoId, requestId: sendId, text, language } = message;
  const demoBot = requireDemoBot(engine, requireDemo(engine, demoId));
  const { botId, threadId } = demoBot;
  const w = { ...demoBot.w, language };
  const existing = findMessageBySendId(w, sendId)?.message;
  // Refused before a free turn is used. A repeated message passes this check, because it may
  // belong to the very turn that is running.
  if (!existing && w.turns.get(threadId)) {
    throw new ApiError(429, 'ERR_CONCURRENCY_LIMIT', 'The bot is still answering.');
  }
  let hasEnded = false;
  let stoppedByCap = false;
  const end = (name: string, data: object): string => {
    hasEnded = true;
    // The final event is only returned here and still has to be written, so closing waits for a
    // later step of the event loop. By then isAuthorized gives false for this stream.
    setImmediate(() => w.events.closeUnauthorized());
    return formatEvent(name, data);
  };
  const formatFrame = (frame: Frame | { kind: 'hello' | 'ping' }): string => {
    if (frame.kind === 'hello')
      return formatEvent('status', { phase: translate(w, 'Reading your message…') });
    if (frame.kind === 'message') {
      const { card, role } = frame.message;
      // Remembered from the message frame, because the error frame that ends the turn does not say
      // that a cap was the cause.
      stoppedByCap ||= frame.message.stoppedByCap === true;
      const buttons = (card?.options ?? []).map((label) => ({ label }));
      const isQuestion = role === 'bot' && card?.requestType === 'question';
      return isQuestion ? formatEvent('card', { title: card.title, buttons }) : '';
    }
    if (frame.kind !== 'runtime' || hasEnded) return '';
    const { type, streamKind, delta } = frame.event;
    if (type === 'content.delta' && streamKind === 'assistant_text') {
      return formatEvent('delta', { text: delta });
    }
    if (type === 'turn.completed') {
      // Read again from the database, since the turn was counted after this request began: after
      // the first message, turns is 1 and 2 are left.
      const left = MAX_DEMO_TURNS - requireDemo(engine, demoId).turns;
      return end('done', { turns_left: left, max_turns: MAX_DEMO_TURNS });
    }
    if (type !== 'runtime.error') return '';
    return end('error', { code: stoppedByCap ? 'ERR_DEMO_DAILY_CAP' : 'ERR_UPSTREAM_UNAVAILABLE' });
  };
  const openStream = () =>
    w.events.open(response, {
      workspaceIds: [demoId],
      person: demoId,
      isAuthorized: () => !hasEnded,
      since: undefined,
      listRunningTurns: () => (existing ? replayAnswer(w, threadId, existing.id) : []),
      format: (data) => formatFrame(JSON.parse(data)),
    });
  if (existing) {
    openStream();
    return;
  }
  // Counting the turn and storing the message succeed or fail together, so a message that is
  // refused costs the visitor nothing.
  w.db.transaction(() => {
    useFreeTurn(engine, demoId);
    try {
      receiveMessage(w, { botId, threadId, text, sendId, isFollowUp: false });
    } catch (error) {
      // A refusal by the sharing rules reaches the visitor as the daily demo limit, with the time
      // at which it resets.
      throw error instanceof SharingError ? createDailyLimitError(w.clock.now()) : error;
    }
    // Opens the response stream right after the commit, before the turn produces its first event.
    w.db.afterCommit(openStream);
  });
}
