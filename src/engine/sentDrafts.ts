import { tabStorage, takenOverKey } from './deviceStorage';

/** Whether this tab has only taken over the draft from another one, and has not changed it. */
export const isTakenOver = (key: string): boolean => tabStorage.read(takenOverKey(key)) !== null;

/** Whether one of the sent texts is the draft. The composer may have added paragraphs to it. */
export const isSent = (draft: string, sentTexts: string[]): boolean =>
  draft.trim() !== '' && sentTexts.some((text) => `${text}\n\n`.startsWith(`${draft.trim()}\n\n`));
