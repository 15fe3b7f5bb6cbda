/*
 * Holds the general preferences as typed values backed by stored text. Each name has a key, a
 * default and a parser, which are combined into one stored value that the reader, the setter and
 * the hook share. A change goes through the setter, which validates, saves and then announces it.
 */
import { emitPageEvent } from '../../engine/pageEvents';
import { type StoredValue, storedValue } from '../../engine/storedValue';
import { useStore } from '../kit/useStore';

export interface GeneralPrefs {
  /** The chat uses either the product's accent colour or the bot's. */
  accent: 'gold' | 'bot';
  sendWithModEnter: boolean;
  /** Empty for the system's default microphone. */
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

/**
 * Covers U+0000 to U+001F, which sort before the space, and U+007F.
 */
const isControlCharacter = (character: string) => character < ' ' || character === '\u007f';
/**
 * The empty text passes, as it must, since it stands for the default microphone.
 */
const isDeviceId = (text: string) => text.length <= 512 && ![...text].some(isControlCharacter);

/** Each function parses a stored text, and returns undefined if the value is invalid. */
const parsers: { [Name in PrefName]: (text: string) => GeneralPrefs[Name] | undefined } = {
  accent: (text) => (text === 'gold' || text === 'bot' ? text : undefined),
  // Texts other than these two, such as 'yes', count as invalid instead of being read as false.
  sendWithModEnter: (text) => (text === 'true' ? true : text === 'false' ? false : undefined),
  microphoneId: (text) => (isDeviceId(text) ? text : undefined),
};

const createStoredPref = <Name extends PrefName>(name: Name): StoredValue<GeneralPrefs[Name]> =>
  storedValue({
    key: GENERAL_PREF_KEYS[name],
    initial: GENERAL_PREF_DEFAULTS[name],
    read: parsers[name],
    // Only the empty string becomes null, which clears the key. False is stored as the truthy text
    // 'false'.
    write: (value) => String(value) || null,
    event: GENERAL_PREFS_EVENT,
  });

const prefs: { [Name in PrefName]: StoredValue<GeneralPrefs[Name]> } = {
  accent: createStoredPref('accent'),
  sendWithModEnter: createStoredPref('sendWithModEnter'),
  microphoneId: createStoredPref('microphoneId'),
};

export const readGeneralPref = <Name extends PrefName>(name: Name): GeneralPrefs[Name] =>
  prefs[name].get();

/** Returns false if the device could not store the value. */
export function setGeneralPref<Name extends PrefName>(
  name: Name,
  value: GeneralPrefs[Name],
): boolean {
  // The value must survive the trip to text and back: 'purple' parses to undefined, which differs
  // from the value, so it is refused before anything is saved.
  if (parsers[name](String(value)) !== value || !prefs[name].save(value)) return false;
  // Sent after the save, so that a listener reading the preference in response finds the new
  // value. The key is the preference's name, not its storage key.
  emitPageEvent(GENERAL_PREFS_EVENT, { key: name });
  return true;
}

export const useGeneralPref = <Name extends PrefName>(name: Name): GeneralPrefs[Name] =>
  useStore(prefs[name], (value) => value);
