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
