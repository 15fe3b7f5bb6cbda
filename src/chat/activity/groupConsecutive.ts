import type { Message } from '../../engine/records/types';

/** The first message of each run with the whole run; the run's other messages with nothing. */
export function groupConsecutive(
  messages: Message[],
  belongs: (message: Message) => boolean,
): Map<string, Message[] | null> {
  const runs = new Map<string, Message[] | null>();
  let run: Message[] | null = null;
  for (const message of messages) {
    if (!belongs(message)) {
      run = null;
    } else if (run) {
      run.push(message);
      runs.set(message.id, null);
    } else {
      run = [message];
      runs.set(message.id, run);
    }
  }
  return runs;
}
