import type { Message } from '../../../engine/records/types';

const endOf = ({ turnCompletedAt, at }: Message) => turnCompletedAt ?? at;

/** The worked milliseconds of each answer that ended its turn, by message id. */
export function turnDurations(messages: Message[]): Map<string, number> {
  const durations = new Map<string, number>();
  const starts = new Map<string, { at: number; isAsked: boolean; firstId: string }>();
  // A turn that goes on after a decision has no question: the wait for the decision was no work.
  let question: Message | undefined;
  for (const message of messages) {
    const { id, at, role, turnId } = message;
    if (role === 'user') question = message;
    if (!turnId) continue;
    const start = starts.get(turnId) ?? {
      at: question?.at ?? at,
      isAsked: question !== undefined,
      firstId: id,
    };
    starts.set(turnId, start);
    if (role !== 'bot' || !message.turnTerminal) continue;
    question = undefined;
    const isKnown = start.isAsked || start.firstId !== id;
    if (message.kind === 'text' && isKnown) {
      durations.set(id, Math.max(0, endOf(message) - start.at));
    }
  }
  return durations;
}

/** `turnStartedAt` is the start of the turn that runs in the selected thread. */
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
  return Math.max(0, endOf(message) - turnStartedAt);
}

export function formatDuration(milliseconds: number, isRussian = false): string {
  const all = Math.max(0, Math.round(milliseconds / 1000));
  const [h, m, s] = isRussian ? ['ч', 'м', 'с'] : ['h', 'm', 's'];
  const hours = Math.floor(all / 3600);
  const minutes = Math.floor(all / 60) % 60;
  if (hours > 0) return `${hours}${h} ${minutes}${m}`;
  return minutes > 0 ? `${minutes}${m} ${all % 60}${s}` : `${all}${s}`;
}
