import type { Message } from '../../engine/records/types';

/**
 * Groups consecutive matching messages. Maps the id of the first message to the whole group, and
 * the ids of the others to null.
 */
export function groupConsecutive(
  messages: Message[],
  matches: (message: Message) => boolean,
): Map<string, Message[] | null> {
  const runs = new Map<string, Message[] | null>();
  let run: Message[] | null = null;
  for (const message of messages) {
    if (!matches(message)) {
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
