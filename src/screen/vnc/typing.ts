import { keysymFor } from './keysyms';

export type SendKey = (keysym: number, code: string | null, isDown: boolean) => void;

interface Key {
  key: string;
  code: string;
}

/** Turns what happens in a text field into the keys of a desktop. */
export function createTyping(sendKey: SendKey) {
  /** With the number that each was pressed as: its release may name another, as after Shift. */
  const held = new Map<string, number>();
  /** What an input method has written so far, and may still change. */
  let composed: string[] = [];

  function strike(text: string): void {
    const keysym = keysymFor(text);
    if (keysym === null) return;
    sendKey(keysym, null, true);
    sendKey(keysym, null, false);
  }

  function releaseAll(): void {
    for (const [code, keysym] of held) sendKey(keysym, code || null, false);
    held.clear();
  }

  return {
    releaseAll,

    /** Whether the desktop knows the key. */
    press({ key, code }: Key): boolean {
      const keysym = keysymFor(key);
      if (keysym === null) return false;
      held.set(code, keysym);
      sendKey(keysym, code || null, true);
      return true;
    },

    /** Whether it was pressed here. */
    release({ key, code }: Key): boolean {
      const keysym = held.get(code);
      if (keysym === undefined) return false;
      held.delete(code);
      sendKey(keysym, code || null, false);
      // A Mac never tells of keys that are let go while Command is down.
      if (key === 'Meta') releaseAll();
      return true;
    },

    /** Text without keys. That of a key which is down has been sent with it. */
    write(text: string): boolean {
      if (held.size > 0) return false;
      for (const character of text) strike(character);
      return true;
    },

    /** Follows a word that is still being written, as phones and Asian input methods do. */
    compose(text: string): void {
      const next = [...text];
      const changed = next.findIndex((character, at) => character !== composed[at]);
      const kept = Math.min(composed.length, changed === -1 ? next.length : changed);
      for (let left = composed.length; left > kept; left -= 1) strike('Backspace');
      for (const character of next.slice(kept)) strike(character);
      composed = next;
    },

    endWord(): void {
      composed = [];
    },
  };
}
