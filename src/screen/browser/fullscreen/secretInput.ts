import type { InputHTMLAttributes } from 'react';

export type KeyboardHint = 'ru' | 'en' | '2fa';

const nextHint: Record<KeyboardHint, KeyboardHint> = { ru: 'en', en: '2fa', '2fa': 'ru' };

export const nextKeyboardHint = (hint: KeyboardHint): KeyboardHint => nextHint[hint];

/**
 * The input attributes that select the phone's keyboard and keep the browser from storing the
 * text.
 */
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
