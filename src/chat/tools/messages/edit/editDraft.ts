import { tabStorage } from '../../../../engine/deviceStorage';

const getStorageKey = (messageId: string) => `tolva.message-edit.${messageId}`;

/**
 * Returns the unsent text of a message's edit form. It survives a change of the thread and a
 * reload.
 */
export const readEditDraft = (messageId: string) => tabStorage.read(getStorageKey(messageId));

export const saveEditDraft = (messageId: string, text: string) =>
  tabStorage.write(getStorageKey(messageId), text);

export const removeEditDraft = (messageId: string) => tabStorage.remove(getStorageKey(messageId));
