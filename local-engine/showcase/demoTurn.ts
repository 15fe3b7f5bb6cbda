import type { ServerResponse } from 'node:http';
import { Refusal } from '../base/http/refusal';
import { newId } from '../base/ids';
import { type Language, phrase } from '../base/words/language';
import { receive } from '../bot/turn/conversation';
import type { Engine, Workspace } from '../context';
import { findMessageBySend, pageOfMessages } from '../homes/threads/messages';
import { SharingRefusal } from '../sharing/refusals';
import type { Frame, MessageRecord, RuntimeRecord } from '../wire';
import { dailyCap, MOST_TURNS } from './demoLimits';
import { findDemo, placeOf } from './demos';

export interface DemoMessage {
  demoId: string;
  /** The key of the message: sent again it is the same. */
  requestId: string;
  text: string;
  language: Language;
}

/** Takes one of the free messages of a demo. */
function takeTurn(engine: Engine, demoId: string): void {
  const sql = 'UPDATE demos SET turns = turns + 1 WHERE id = ? AND turns < ?';
  if (engine.db.run(sql, demoId, MOST_TURNS) > 0) return;
  const text = 'The free messages of this demo are used up. Sign in to go on.';
  throw new Refusal(429, 'ERR_DEMO_TURNS_EXCEEDED', text);
}

/** What the bot has said to a message that comes again, since the line broke before its answer. */
function repeatAnswer(w: Workspace, threadId: string, messageId: string): Frame[] {
  if (w.turns.of(threadId)) return w.turns.tellAgain(w.accountId);
  const { messages } = pageOfMessages(w, threadId, 100);
  const isAsked = ({ id }: MessageRecord) => id === messageId;
  const said = messages.slice(messages.findIndex(isAsked) + 1).filter(({ role }) => role === 'bot');
  const tell = (event: Pick<RuntimeRecord, 'type' | 'streamKind' | 'delta'>): Frame => ({
    kind: 'runtime',
    event: { eventId: newId(), threadId, ...event },
  });
  return [
    ...said.flatMap((message): Frame[] => [
      tell({ type: 'content.delta', streamKind: 'assistant_text', delta: message.text }),
      { kind: 'message', threadId, message },
    ]),
    tell({ type: said.length > 0 ? 'turn.completed' : 'runtime.error' }),
  ];
}

const say = (name: string, data: object): string => `event: ${name}\ndata: ${JSON.stringify(data)}`;

/** Lets the bot of a demo answer, and tells the answer while it comes into being. */
export function answerDemo(engine: Engine, message: DemoMessage, response: ServerResponse): void {
  const { demoId, requestId: sendId, text, language } = message;
  const place = placeOf(engine, findDemo(engine, demoId));
  const { botId, threadId } = place;
  const w = { ...place.w, language };
  const known = findMessageBySend(w, sendId)?.message;
  if (!known && w.turns.of(threadId)) {
    throw new Refusal(429, 'ERR_CONCURRENCY_LIMIT', 'The bot is still answering.');
  }
  let isOver = false;
  let stoppedByCap = false;
  const end = (name: string, data: object): string => {
    isOver = true;
    setImmediate(() => w.events.dismiss());
    return say(name, data);
  };
  const tell = (frame: Frame | { kind: 'hello' | 'ping' }): string => {
    if (frame.kind === 'hello') return say('status', { phase: phrase(w, 'Reading your message…') });
    if (frame.kind === 'message') {
      const { card, role } = frame.message;
      stoppedByCap ||= frame.message.stoppedByCap === true;
      const buttons = (card?.options ?? []).map((label) => ({ label }));
      const isQuestion = role === 'bot' && card?.requestType === 'question';
      return isQuestion ? say('card', { title: card.title, buttons }) : '';
    }
    if (frame.kind !== 'runtime' || isOver) return '';
    const { type, streamKind, delta } = frame.event;
    if (type === 'content.delta' && streamKind === 'assistant_text') {
      return say('delta', { text: delta });
    }
    if (type === 'turn.completed') {
      const left = MOST_TURNS - findDemo(engine, demoId).turns;
      return end('done', { turns_left: left, max_turns: MOST_TURNS });
    }
    if (type !== 'runtime.error') return '';
    return end('error', { code: stoppedByCap ? 'ERR_DEMO_DAILY_CAP' : 'ERR_UPSTREAM_UNAVAILABLE' });
  };
  const listen = () =>
    w.events.open(response, {
      homes: [demoId],
      person: demoId,
      isWelcome: () => !isOver,
      since: undefined,
      tellRunning: () => (known ? repeatAnswer(w, threadId, known.id) : []),
      speak: (data) => tell(JSON.parse(data)),
    });
  if (known) {
    listen();
    return;
  }
  w.db.transaction(() => {
    takeTurn(engine, demoId);
    try {
      receive(w, { botId, threadId, text, sendId, isFollowUp: false });
    } catch (error) {
      throw error instanceof SharingRefusal ? dailyCap(w.clock.now()) : error;
    }
    // It listens before the turn has said a word.
    w.db.afterCommit(listen);
  });
}
