import { keysymFor } from './keysyms';

export type SendKey = (keysym: number, code: string | null, isDown: boolean) => void;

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
