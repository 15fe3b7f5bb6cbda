import type { Message } from '../../../engine/records/types';

const getEndTime = ({ turnCompletedAt, at }: Message) => turnCompletedAt ?? at;

/** Returns the working time in milliseconds of each answer that ended its turn, by message id. */
export function turnDurations(messages: Message[]): Map<string, number> {
  const durations = new Map<string, number>();
  const starts = new Map<string, { at: number; hasQuestion: boolean; firstId: string }>();
  // The user's message that started the turn. A turn that continues after an approval has none,
  // so that the time the user took for the approval does not count.
  let question: Message | undefined;
  for (const message of messages) {
    const { id, at, role, turnId } = message;
    if (role === 'user') question = message;
    if (!turnId) continue;
    const start = starts.get(turnId) ?? {
      at: question?.at ?? at,
      hasQuestion: question !== undefined,
      firstId: id,
    };
    starts.set(turnId, start);
    if (role !== 'bot' || !message.turnTerminal) continue;
    question = undefined;
    const hasKnownStart = start.hasQuestion || start.firstId !== id;
    if (message.kind === 'text' && hasKnownStart) {
      durations.set(id, Math.max(0, getEndTime(message) - start.at));
    }
  }
  return durations;
}

/**
 * Returns how many milliseconds the bot worked on an answer. `turnStartedAt` is the start of the
 * running turn, for answers whose start is not in the loaded messages.
 */
export function messageWorkedMs(
  message: Message,
  durations: Map<string, number>,
  turnStartedAt: number | undefined,
): number | undefined {
  if (message.digest?.durationMs) return message.digest.durationMs;
  const known = durations.get(message.id);
  if (known !== undefined) return known;
  const endsTurn = message.turnTerminal ?? message.turnCompletedAt !== undefined;
  if (message.role !== 'bot' || !endsTurn || turnStartedAt === undefined) return undefined;
  return Math.max(0, getEndTime(message) - turnStartedAt);
}

export function formatDuration(milliseconds: number, isRussian = false): string {
  const totalSeconds = Math.max(0, Math.round(milliseconds / 1000));
  const [h, m, s] = isRussian ? ['ч', 'м', 'с'] : ['h', 'm', 's'];
  const hours = Math.floor(totalSeconds / 3600);
  const minutes = Math.floor(totalSeconds / 60) % 60;
  if (hours > 0) return `${hours}${h} ${minutes}${m}`;
  return minutes > 0 ? `${minutes}${m} ${totalSeconds % 60}${s}` : `${totalSeconds}${s}`;
}

/**
 * Returns how many milliseconds the steps took. The time starts with the message before the first
 * step if that message belongs to the same turn.
 */
export function getStepsDuration(messages: Message[], steps: Message[]): number {
  const [first, last] = [steps[0], steps.at(-1)];
  if (!first || !last) return 0;
  const before = messages[messages.indexOf(first) - 1];
  const isSameTurn = before && (before.role === 'user' || before.turnId === first.turnId);
  return Math.max(0, last.at - (isSameTurn ? before.at : first.at));
}
