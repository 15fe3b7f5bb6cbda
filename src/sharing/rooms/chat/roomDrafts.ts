import { useLayoutEffect } from 'react';
import { deviceStorage, readJson, tabStorage } from '../../../engine/deviceStorage';
import { newRoomClientId } from '../../../engine/endpoints/rooms';
import { onUserSignOut } from '../../../engine/pageEvents';
import { asRecord, asSentText } from '../../../engine/records/coerce';
import { createStore } from '../../../engine/store';
import { useStore } from '../../../shell/kit/useStore';

const draftKey = (roomId: string): string => `tolva.r20a.draft.${roomId}`;
const sendKey = (roomId: string): string => `tolva.r20a.send.${roomId}`;

const drafts = createStore<Record<string, string | undefined>>({});

onUserSignOut(() =>
  drafts.set((all) => Object.fromEntries(Object.keys(all).map((roomId) => [roomId, undefined]))),
);

/** A tab goes on with its own text, a new one with what was written last. */
export const readDraft = (roomId: string): string =>
  drafts.get()[roomId] ??
  tabStorage.read(draftKey(roomId)) ??
  deviceStorage.read(draftKey(roomId)) ??
  '';

export function useDraft(roomId: string): string {
  // What another tab writes from now on does not show here.
  useLayoutEffect(() => drafts.set({ [roomId]: readDraft(roomId) }), [roomId]);
  return useStore(drafts, () => readDraft(roomId));
}

/** What another tab has stored meanwhile stays. */
function dropFromDevice(key: string, own: string | null): void {
  if (deviceStorage.read(key) === own) deviceStorage.remove(key);
}

function forgetSending(roomId: string): void {
  const key = sendKey(roomId);
  dropFromDevice(key, tabStorage.read(key));
  tabStorage.remove(key);
}

export function writeDraft(roomId: string, text: string): void {
  const key = draftKey(roomId);
  if (text) deviceStorage.write(key, text);
  else {
    dropFromDevice(key, readDraft(roomId));
    // The same words are another message when they are written anew.
    forgetSending(roomId);
  }
  tabStorage.write(key, text);
  drafts.set({ [roomId]: text });
}

/**
 * The id under which a text goes out. It stays until the engine has confirmed the text, also when the
 * page is closed: the answer may have been lost, and the message must not come twice.
 */
export function sendIdOf(roomId: string, text: string): string {
  const key = sendKey(roomId);
  const kept = [tabStorage, deviceStorage]
    .map((storage) => asRecord(readJson(storage, key)))
    .find((one) => one.text === text && one.id);
  const id = kept ? asSentText(kept.id) : newRoomClientId();
  const sending = JSON.stringify({ text, id });
  tabStorage.write(key, sending);
  deviceStorage.write(key, sending);
  return id;
}

export function confirmSent(roomId: string, sent: string): void {
  forgetSending(roomId);
  // More may have been typed meanwhile.
  if (readDraft(roomId) === sent) writeDraft(roomId, '');
}
