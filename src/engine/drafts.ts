import {
  type DeviceStorage,
  deviceStorage,
  draftStorage,
  readJson,
  tabStorage,
} from './deviceStorage';
import { newUuid } from './newUuid';
import { onUserSignOut } from './pageEvents';
import { asList, asRecord, asSentText } from './records/coerce';
import { isSentElsewhere, markSent, onSentElsewhere } from './sentDrafts';

interface DraftFormat<Value> {
  getKey: (id: string) => string;
  empty: Value;
  parse: (text: string) => Value;
  /** An empty text removes the draft. */
  stringify: (value: Value) => string;
}

/**
 * What the user has typed or chosen and not sent yet, by the id of its chat or card. It survives a
 * reload and a closed tab.
 */
export function createDrafts<Value>({ getKey, empty, parse, stringify }: DraftFormat<Value>) {
  /** Each draft is read only once, so that the text of another tab does not appear while typing. */
  const drafts = new Map<string, Value>();
  const listeners = new Set<() => void>();
  const notify = () => {
    for (const listener of [...listeners]) listener();
  };

  function get(id: string): Value {
    const known = drafts.get(id);
    if (known !== undefined) return known;
    const key = getKey(id);
    if (isSentElsewhere(key)) draftStorage.remove(key);
    const text = draftStorage.read(key);
    const value = text ? parse(text) : empty;
    drafts.set(id, value);
    return value;
  }

  function set(id: string, value: Value): void {
    const text = stringify(value);
    if (text) draftStorage.write(getKey(id), text);
    else draftStorage.remove(getKey(id));
    drafts.set(id, value);
    notify();
  }

  function readAgain(): void {
    drafts.clear();
    notify();
  }
  onUserSignOut(readAgain);
  // Signing in sends this event without a key after the user's drafts have been restored.
  window.addEventListener('storage', ({ key }) => {
    if (key === null) readAgain();
  });
  onSentElsewhere(() => {
    for (const id of [...drafts.keys()]) if (isSentElsewhere(getKey(id))) set(id, empty);
  });

  return {
    get,
    set,
    /** Removes what was sent, also from other tabs. `rest` was typed since. */
    removeSent(id: string, rest = empty): void {
      markSent(getKey(id));
      set(id, rest);
    },
    subscribe(listener: () => void) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
  };
}

export type Drafts<Value> = ReturnType<typeof createDrafts<Value>>;

interface SentMessage {
  sendId: string;
  text: string;
  /** The paths of its files. */
  files: string[];
}

/** The texts of chats in which a text stays in its field until the engine has confirmed it. */
export function createTextDrafts(prefix: string, sendPrefix: string, newId = newUuid) {
  const getKey = (id: string) => prefix + id;
  const drafts = createDrafts({ getKey, empty: '', parse: String, stringify: String });

  /** Returns the message that was sent and not confirmed yet. */
  function readSent(id: string, storage: Pick<DeviceStorage, 'read'> = draftStorage): SentMessage {
    const sent = asRecord(readJson(storage, sendPrefix + id));
    return {
      sendId: asSentText(sent.id),
      text: asSentText(sent.text),
      files: asList(sent.files).map(String),
    };
  }

  return {
    ...drafts,
    set(id: string, text: string): void {
      // The same text typed again is a new message, which needs a new id.
      if (!text) draftStorage.remove(sendPrefix + id);
      drafts.set(id, text);
    },
    /**
     * Returns the id for sending this message. It stays the same until the message is confirmed,
     * also after a reload, so that the engine recognises a repeated one.
     */
    getSendId(id: string, text: string, files: string[] = []): string {
      const known = [tabStorage, deviceStorage]
        .map((storage) => readSent(id, storage))
        .find((sent) => sent.sendId && sent.text === text && `${sent.files}` === `${files}`);
      const sendId = known?.sendId ?? newId();
      draftStorage.write(sendPrefix + id, JSON.stringify({ text, files, id: sendId }));
      return sendId;
    },
    /**
     * Removes the text of a message that has arrived, but not what was typed since. Returns the
     * message, or null if it was not sent from this draft or is already removed.
     */
    confirmSent(id: string, sendId: string | null): SentMessage | null {
      const sent = readSent(id);
      if (!sendId || sent.sendId !== sendId) return null;
      draftStorage.remove(sendPrefix + id);
      const text = drafts.get(id);
      const typed = text.trimStart();
      const rest = typed.slice(sent.text.length);
      // Only whole words count: "okay" is another text than the sent "ok".
      const hasSentText = typed.startsWith(sent.text) && !/^\S/.test(rest);
      drafts.removeSent(id, hasSentText ? rest.trimStart() : text);
      return sent;
    },
  };
}
