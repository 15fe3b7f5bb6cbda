/*
 * Reduces everything that happens in a call to one kind and one text. The checks run by priority
 * and the first match wins: the sending of a phrase and its failure, then the bot's work and
 * reply, then the confirmation, and last the heard words.
 */
import { translate } from '../../../i18n/translate';
import type { PhraseSending } from './createHeardPhrases';

interface Happening {
  heard: string;
  send: PhraseSending;
  isBusy: boolean;
  /** What the bot does, if that is known. */
  doing: string | undefined;
  hasReplied: boolean;
}

export interface CallStatus {
  kind: 'sending' | 'error' | 'working' | 'replied' | 'sent' | 'heard' | 'listening';
  text: string;
}

export const workingText = (doing: string | undefined, otherwise: string): string => {
  // A title of spaces counts as unknown and gives the other text.
  const value0 = doing?.trim();
  return value0 ? translate('Бот работает: {value0}', { value0 }) : translate(otherwise);
};

/** What matters most of all that happens in a call. */
export function callStatus({ heard, send, isBusy, doing, hasReplied }: Happening): CallStatus {
  const told = (kind: CallStatus['kind'], text: string, value0 = '') => ({
    kind,
    text: translate(text, { value0 }),
  });
  if (send.phase === 'sending') return told('sending', 'Отправляем…');
  if (send.phase === 'error') return told('error', 'Не отправлено: {value0}', send.message);
  // Stands before the confirmation, so a confirmed phrase shows 'working' while the bot is busy
  // and 'sent' only if it is idle and has not replied.
  if (isBusy) return { kind: 'working', text: workingText(doing, 'Бот работает…') };
  if (hasReplied) return told('replied', 'Бот ответил');
  if (send.phase === 'confirmed') return told('sent', 'Отправлено в чат · подтверждено сервером');
  const words = heard.trim();
  return words ? told('heard', 'Услышано: «{value0}»', words) : told('listening', 'Слушаем…');
}
