import { useLayoutEffect } from 'react';
import { deviceStorage, draftStorage, readJson, tabStorage } from '../../../engine/deviceStorage';
import { newRoomClientId } from '../../../engine/endpoints/rooms';
import { onUserSignOut } from '../../../engine/pageEvents';
import { asRecord, asSentText } from '../../../engine/records/coerce';
import { createStore } from '../../../engine/store';
import { useStore } from '../../../shell/kit/useStore';

export const draftKey = (roomId: string): string => `tolva.r20a.draft.${roomId}`;
const sendKey = (roomId: string): string => `tolva.r20a.send.${roomId}`;

const drafts = createStore<Record<string, string | undefined>>({});

onUserSignOut(() =>
  drafts.set((all) => Object.fromEntries(Object.keys(all).map((roomId) => [roomId, undefined]))),
);

/** Returns the draft of this tab. A new tab starts with the latest draft on this device. */
export const readDraft = (roomId: string): string =>
  drafts.get()[roomId] ?? draftStorage.read(draftKey(roomId)) ?? '';

export function useDraft(roomId: string): string {
  // Copies the draft into the store, so that later changes in other tabs do not show here.
  useLayoutEffect(() => drafts.set({ [roomId]: readDraft(roomId) }), [roomId]);
  return useStore(drafts, () => readDraft(roomId));
}

const clearSendId = (roomId: string): void => draftStorage.remove(sendKey(roomId));

export function writeDraft(roomId: string, text: string): void {
  const key = draftKey(roomId);
  if (text) draftStorage.write(key, text);
  else {
    draftStorage.remove(key);
    // After a reload, this tab must not show the draft of another one.
    tabStorage.write(key, '');
    // The same text typed again is a new message, which needs a new id.
    clearSendId(roomId);
  }
  drafts.set({ [roomId]: text });
}

/**
 * Returns the id for sending this text. It stays the same until the engine has confirmed the
 * message, also after a reload. If the response was lost, the engine then recognizes the repeated
 * message.
 */
export function getSendId(roomId: string, text: string): string {
  const key = sendKey(roomId);
  const stored = [tabStorage, deviceStorage]
    .map((storage) => asRecord(readJson(storage, key)))
    .find((one) => one.text === text && one.id);
  const id = stored ? asSentText(stored.id) : newRoomClientId();
  const sending = JSON.stringify({ text, id });
  draftStorage.write(key, sending);
  return id;
}

export function confirmSent(roomId: string, sent: string): void {
  clearSendId(roomId);
  // Clears the draft, unless the user has continued typing meanwhile.
  if (readDraft(roomId) === sent) writeDraft(roomId, '');
}
