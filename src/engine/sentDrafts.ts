import { tabStorage, takenOverKey } from './deviceStorage';

interface SentMessage {
  text: string;
  at: number;
}

/** The clocks of the device and the engine may differ. */
const CLOCK_TOLERANCE_MS = 60_000;

/** Whether this tab has only taken over the draft from another one, and has not changed it. */
export const isTakenOver = (key: string): boolean => tabStorage.read(takenOverKey(key)) !== null;

/**
 * Returns the message in which another tab has sent a draft that this one has only taken over. An
 * older message with the same text is another one. The composer may have added paragraphs.
 */
export function findSentDraft<Sent extends SentMessage>(
  key: string,
  draft: string,
  messages: Sent[],
): Sent | undefined {
  if (!isTakenOver(key) || draft.trim() === '') return undefined;
  const takenOverAt = Number(tabStorage.read(takenOverKey(key)));
  return messages.findLast(
    ({ text, at }) =>
      at > takenOverAt - CLOCK_TOLERANCE_MS && `${text}\n\n`.startsWith(`${draft.trim()}\n\n`),
  );
}
