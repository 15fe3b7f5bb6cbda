import type { Message } from '../../../engine/records/types';
import type { EngineState, ToolStep } from '../../../shell/engineState/types';

/** What stood in the thread when something was sent. Whatever comes later may be its answer. */
export interface ReplyMark {
  known: ReadonlySet<string>;
  sentAt: number;
}

/** Messages are dated by the engine, whose clock may be a little behind. */
const CLOCK_SLACK_MS = 2000;

export const markReply = (engine: EngineState): ReplyMark => ({
  known: new Set(engine.get().selectedMessages.map(({ id }) => id)),
  sentAt: Date.now(),
});

/** The date of the stored message fits to those of its answers, however wrong a clock goes. */
export const dateMark = (mark: ReplyMark, sent: Message | undefined): ReplyMark =>
  sent ? { ...mark, sentAt: Math.min(mark.sentAt, sent.at) } : mark;

/** The bot has done something since then: said a word, or asked for something with a card. */
export const findNewOfBot = (messages: Message[], { known, sentAt }: ReplyMark): Message[] =>
  messages.filter(
    ({ id, role, kind, at }) =>
      role === 'bot' && kind !== 'activity' && !known.has(id) && at >= sentAt - CLOCK_SLACK_MS,
  );

export const findNewBotReply = (messages: Message[], mark: ReplyMark): Message | undefined =>
  findNewOfBot(messages, mark).findLast(({ text }) => text.trim() !== '');

export const latestRunningStepTitle = (steps: ToolStep[]): string | undefined =>
  steps.findLast(({ status }) => status === 'running')?.title;
