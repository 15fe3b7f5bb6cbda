/** The X11 keysyms of keys that do not type a character. */
const keysymsByName: Record<string, number> = {
  Backspace: 0xff08,
  Tab: 0xff09,
  Enter: 0xff0d,
  Escape: 0xff1b,
  Home: 0xff50,
  ArrowLeft: 0xff51,
  ArrowUp: 0xff52,
  ArrowRight: 0xff53,
  ArrowDown: 0xff54,
  PageUp: 0xff55,
  PageDown: 0xff56,
  End: 0xff57,
  Delete: 0xffff,
  Shift: 0xffe1,
  Control: 0xffe3,
  CapsLock: 0xffe5,
  Alt: 0xffe9,
  Meta: 0xffeb,
};

const F1_KEYSYM = 0xffbe;

/** Returns the X11 keysym of a key or character, or null if there is none. */
export function keysymFor(text: string): number | null {
  if (Object.hasOwn(keysymsByName, text)) return keysymsByName[text] ?? null;
  const [, functionNumber] = /^F([1-9]|1[0-2])$/.exec(text) ?? [];
  if (functionNumber) return F1_KEYSYM + Number(functionNumber) - 1;
  const [first, ...others] = text;
  const code = first?.codePointAt(0);
  if (code === undefined || others.length > 0) return null;
  return code <= 0xff ? code : 0x1000000 + code;
}

export type SendKey = (keysym: number, code: string | null, isDown: boolean) => void;

/**
 * Whether the keys move the keyboard focus out of the remote desktop. All others are sent to it,
 * also F6 alone.
 */
export const isExitShortcut = ({ key, shiftKey }: { key: string; shiftKey: boolean }): boolean =>
  key === 'F6' && shiftKey;

interface KeyPress {
  key: string;
  code: string;
}

/** Converts the events of a text field into key presses on the remote desktop. */
export function createVncKeyboard(sendKey: SendKey) {
  /**
   * Maps each pressed key to the keysym that was sent. The release event may name another
   * character, for example after Shift was released.
   */
  const pressedKeys = new Map<string, number>();
  /** The text of the current composition, which the input method may still change. */
  let composedText: string[] = [];

  function pressAndRelease(text: string): void {
    const keysym = keysymFor(text);
    if (keysym === null) return;
    sendKey(keysym, null, true);
    sendKey(keysym, null, false);
  }

  function releaseAll(): void {
    for (const [code, keysym] of pressedKeys) sendKey(keysym, code || null, false);
    pressedKeys.clear();
  }

  return {
    releaseAll,

    /** Sends the press of a key. Returns false if the remote desktop has no code for the key. */
    pressKey({ key, code }: KeyPress): boolean {
      const keysym = keysymFor(key);
      if (keysym === null) return false;
      pressedKeys.set(code, keysym);
      sendKey(keysym, code || null, true);
      return true;
    },

    /** Sends the release of a key. Returns false if its press was not sent. */
    release({ key, code }: KeyPress): boolean {
      const keysym = pressedKeys.get(code);
      if (keysym === undefined) return false;
      pressedKeys.delete(code);
      sendKey(keysym, code || null, false);
      // macOS sends no keyup events while Command is pressed.
      if (key === 'Meta') releaseAll();
      return true;
    },

    /**
     * Types text that arrives without key events. Ignores the text of a pressed key, because the
     * key press has already sent it.
     */
    typeText(text: string): boolean {
      if (pressedKeys.size > 0) return false;
      for (const character of text) pressAndRelease(character);
      return true;
    },

    /**
     * Applies a change of the current composition, as used by phone keyboards and East Asian
     * input methods.
     */
    compose(text: string): void {
      const next = [...text];
      const changed = next.findIndex((character, at) => character !== composedText[at]);
      const keptLength = Math.min(composedText.length, changed === -1 ? next.length : changed);
      for (let remaining = composedText.length; remaining > keptLength; remaining -= 1)
        pressAndRelease('Backspace');
      for (const character of next.slice(keptLength)) pressAndRelease(character);
      composedText = next;
    },

    endComposition(): void {
      composedText = [];
    },
  };
}
