import { readJson, tabStorage, tabStorageKeys } from '../../../engine/deviceStorage';
import { newRoomId } from '../../../engine/endpoints/rooms';
import { asRecord, asSentText } from '../../../engine/records/coerce';
import { createStore } from '../../../engine/store';
import { useStore } from '../../../shell/kit/useStore';

const DRAFTS = 'tolva.r20a.draft.';
const SENDINGS = 'tolva.r20a.send.';
const draftKey = (roomId: string): string => DRAFTS + roomId;
const sendKey = (roomId: string): string => SENDINGS + roomId;

const drafts = createStore<Record<string, string | undefined>>({});

export const readDraft = (roomId: string): string =>
  drafts.get()[roomId] ?? tabStorage.read(draftKey(roomId)) ?? '';

export const useDraft = (roomId: string): string => useStore(drafts, () => readDraft(roomId));

/** What is typed belongs to its room, and lasts as long as the tab. */
export function writeDraft(roomId: string, text: string): void {
  tabStorage.write(draftKey(roomId), text);
  drafts.set({ [roomId]: text });
}

/**
 * The id under which a text goes out. It stays until the engine has confirmed the text, also over a
 * reload: the answer may have been lost, and the message must not come twice.
 */
export function sendIdOf(roomId: string, text: string): string {
  const kept = asRecord(readJson(tabStorage, sendKey(roomId)));
  if (kept.text === text && kept.id) return asSentText(kept.id);
  const id = newRoomId();
  tabStorage.write(sendKey(roomId), JSON.stringify({ text, id }));
  return id;
}

export function confirmSent(roomId: string, sent: string): void {
  tabStorage.remove(sendKey(roomId));
  // More may have been typed meanwhile.
  if (readDraft(roomId) === sent) writeDraft(roomId, '');
}

export function forgetDrafts(): void {
  for (const key of tabStorageKeys()) {
    if (key.startsWith(DRAFTS) || key.startsWith(SENDINGS)) tabStorage.remove(key);
  }
  drafts.set((all) => Object.fromEntries(Object.keys(all).map((roomId) => [roomId, undefined])));
}
