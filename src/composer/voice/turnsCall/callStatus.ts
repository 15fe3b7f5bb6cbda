/*
 * Reduces the state of a call to a single line of text. The conditions are tested in order of
 * importance and the first match wins, so the order of the checks is the actual rule here.
 */
import { translate } from '../../../i18n/translate';
import type { PhraseSendState } from './createPhraseSender';

interface CallStatusInput {
  heard: string;
  send: PhraseSendState;
  isBusy: boolean;
  /** The current activity of the bot, if it is known. */
  doing: string | undefined;
  hasReplied: boolean;
}

export interface CallStatus {
  kind: 'sending' | 'error' | 'working' | 'replied' | 'sent' | 'heard' | 'listening';
  text: string;
}

/**
 * An activity of blanks counts as unknown: "  " is trimmed to an empty string, and the other text
 * is used.
 */
export const workingText = (doing: string | undefined, otherwise: string): string => {
  const value0 = doing?.trim();
  return value0 ? translate('Бот работает: {value0}', { value0 }) : translate(otherwise);
};

/** Returns the most important status of a live call. */
export function getCallStatus({
  heard,
  send,
  isBusy,
  doing,
  hasReplied,
}: CallStatusInput): CallStatus {
  const createStatus = (kind: CallStatus['kind'], text: string, value0 = '') => ({
    kind,
    text: translate(text, { value0 }),
  });
  // The send state comes before isBusy, so a failed send stays visible while the bot still works
  // on something earlier.
  if (send.phase === 'sending') return createStatus('sending', 'Отправляем…');
  if (send.phase === 'error') return createStatus('error', 'Не отправлено: {value0}', send.message);
  if (isBusy) return { kind: 'working', text: workingText(doing, 'Бот работает…') };
  // Must precede the check for "confirmed", because the send state stays confirmed after the reply
  // and would hide it.
  if (hasReplied) return createStatus('replied', 'Бот ответил');
  if (send.phase === 'confirmed')
    return createStatus('sent', 'Отправлено в чат · подтверждено сервером');
  const heardText = heard.trim();
  return heardText
    ? createStatus('heard', 'Услышано: «{value0}»', heardText)
    : createStatus('listening', 'Слушаем…');
}
