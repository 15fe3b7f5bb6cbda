/*
 * Keeps a few general preferences as text in the device's storage and lets components follow them.
 * Reads and writes pass through the same readers, so a damaged stored text gives the default and
 * an unreadable value is never written. A successful write fires a window event that makes the
 * subscribed hooks read again.
 */
import { useSyncExternalStore } from 'react';
import { deviceStorage } from '../../../engine/deviceStorage';

export interface GeneralPrefs {
  /** Whether the chat takes the product's colour or the bot's. */
  accent: 'gold' | 'bot';
  sendWithModEnter: boolean;
  /** Empty: the system's own choice. */
  microphoneId: string;
}

type PrefName = keyof GeneralPrefs;

export const GENERAL_PREF_KEYS: Record<PrefName, string> = {
  accent: 'tolva.general.accent',
  sendWithModEnter: 'tolva.general.send-mod-enter',
  microphoneId: 'tolva.general.microphone',
};

export const GENERAL_PREF_DEFAULTS: GeneralPrefs = {
  accent: 'gold',
  sendWithModEnter: false,
  microphoneId: '',
};

export const GENERAL_PREFS_EVENT = 'tolva:general-prefs';

const isControl = (sign: string) => sign < ' ' || sign === '\u007f';
/**
 * The length counts UTF-16 units, while the spread checks whole code points.
 */
const isDeviceId = (text: string) => text.length <= 512 && ![...text].some(isControl);

/** The value that a stored text stands for; undefined when nothing of ours stands there. */
const readers: { [Name in PrefName]: (text: string) => GeneralPrefs[Name] | undefined } = {
  accent: (text) => (text === 'gold' || text === 'bot' ? text : undefined),
  sendWithModEnter: (text) => (text === 'true' ? true : text === 'false' ? false : undefined),
  microphoneId: (text) => (isDeviceId(text) ? text : undefined),
};

export function readGeneralPref<Name extends PrefName>(name: Name): GeneralPrefs[Name] {
  const text = deviceStorage.read(GENERAL_PREF_KEYS[name]);
  // `??` rather than `||` lets a stored `false` through.
  return (text === null ? undefined : readers[name](text)) ?? GENERAL_PREF_DEFAULTS[name];
}

/** Answers whether the device took the value. */
export function setGeneralPref<Name extends PrefName>(
  name: Name,
  value: GeneralPrefs[Name],
): boolean {
  const text = String(value);
  // The value must survive the round trip through text. A microphone id of 513 characters, for
  // example, is refused before storage is touched.
  if (readers[name](text) !== value) return false;
  const key = GENERAL_PREF_KEYS[name];
  // An empty text removes the key, so the next read takes the default.
  if (text === '') deviceStorage.remove(key);
  else if (!deviceStorage.write(key, text)) return false;
  // The browser sends `storage` events only to other documents, so this window needs an event of
  // its own.
  window.dispatchEvent(new CustomEvent(GENERAL_PREFS_EVENT, { detail: { key: name } }));
  return true;
}

function subscribe(notify: () => void): () => void {
  const follow = ({ key }: StorageEvent) => {
    // The key is null when the whole storage was cleared, which can affect each preference.
    if (key === null || Object.values(GENERAL_PREF_KEYS).includes(key)) notify();
  };
  window.addEventListener(GENERAL_PREFS_EVENT, notify);
  window.addEventListener('storage', follow);
  return () => {
    window.removeEventListener(GENERAL_PREFS_EVENT, notify);
    window.removeEventListener('storage', follow);
  };
}

export const useGeneralPref = <Name extends PrefName>(name: Name): GeneralPrefs[Name] =>
  useSyncExternalStore(subscribe, () => readGeneralPref(name));
