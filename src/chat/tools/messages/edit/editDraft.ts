import { tabStorage } from '../../../../engine/deviceStorage';

const keyOf = (messageId: string) => `tolva.message-edit.${messageId}`;

/** What was typed into a message's edit form before the thread or the page was left. */
export const readEditDraft = (messageId: string) => tabStorage.read(keyOf(messageId));

export const keepEditDraft = (messageId: string, text: string) =>
  tabStorage.write(keyOf(messageId), text);

export const dropEditDraft = (messageId: string) => tabStorage.remove(keyOf(messageId));
