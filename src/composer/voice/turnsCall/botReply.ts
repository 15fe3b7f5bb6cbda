import type { Message } from '../../../engine/records/types';
import type { EngineState, ToolStep } from '../../../shell/engineState/types';
import { normalizePhrase } from './voiceCallId';

/** The state of a thread when a phrase was sent. Later messages of the bot count as its reply. */
export interface ReplyBaseline {
  knownIds: ReadonlySet<string>;
  sentAt: number;
}

/**
 * Tolerance for an engine whose clock is a little behind, because the engine's clock dates the
 * messages.
 */
const CLOCK_SLACK_MS = 2000;

export const createReplyBaseline = (engine: EngineState): ReplyBaseline => ({
  knownIds: new Set(engine.get().selectedMessages.map(({ id }) => id)),
  sentAt: Date.now(),
});

/**
 * Replaces the local time with the engine's time of the stored message, so that a wrong clock on
 * either side does not matter.
 */
export const adjustSentAt = (baseline: ReplyBaseline, sent: Message | undefined): ReplyBaseline =>
  sent ? { ...baseline, sentAt: Math.min(baseline.sentAt, sent.at) } : baseline;

/** Returns the new messages of the bot, including cards without a text. */
export const findNewBotMessages = (
  messages: Message[],
  { knownIds, sentAt }: ReplyBaseline,
): Message[] =>
  messages.filter(
    ({ id, role, kind, at }) =>
      role === 'bot' && kind !== 'activity' && !knownIds.has(id) && at >= sentAt - CLOCK_SLACK_MS,
  );

export const findNewBotReply = (
  messages: Message[],
  baseline: ReplyBaseline,
): Message | undefined =>
  findNewBotMessages(messages, baseline).findLast(({ text }) => text.trim() !== '');

/** The call keeps only the end of a phrase that is longer than about this. */
const MAX_WHOLE_PHRASE_LENGTH = 200;

/**
 * Whether the user's messages since the start of a call contain a phrase. A message of a voice
 * agent has each phrase in a line of its own.
 */
export function hasSpokenMessage(messages: Message[], phrase: string, startedAt: number): boolean {
  const normalize = (text: string) => normalizePhrase(text).toLowerCase();
  const spoken = normalize(phrase);
  if (!spoken) return false;
  const isSpoken = (line: string) =>
    line === spoken || (spoken.length > MAX_WHOLE_PHRASE_LENGTH && line.endsWith(spoken));
  return messages.some(
    ({ role, text, at }) =>
      role === 'user' &&
      at >= startedAt - CLOCK_SLACK_MS &&
      text.split('\n').map(normalize).some(isSpoken),
  );
}

export const latestRunningStepTitle = (steps: ToolStep[]): string | undefined =>
  steps.findLast(({ status }) => status === 'running')?.title;
