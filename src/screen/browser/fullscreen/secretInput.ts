import type { InputHTMLAttributes } from 'react';

export type KeyboardHint = 'ru' | 'en' | '2fa';

const next: Record<KeyboardHint, KeyboardHint> = { ru: 'en', en: '2fa', '2fa': 'ru' };

export const nextKeyboardHint = (hint: KeyboardHint): KeyboardHint => next[hint];

/** Which keyboard a phone offers, and what the browser may keep of the text: nothing. */
export function secretInputProps(
  hint: KeyboardHint,
  isSecret: boolean,
): InputHTMLAttributes<HTMLInputElement> {
  const isCode = hint === '2fa';
  return {
    type: isSecret ? 'password' : 'text',
    inputMode: isCode ? 'numeric' : 'text',
    autoComplete: isSecret || isCode ? 'one-time-code' : 'off',
    lang: isCode ? 'en' : hint,
    autoCapitalize: 'off',
    autoCorrect: 'off',
    spellCheck: false,
    enterKeyHint: 'send',
  };
}
