/*
 * Chooses the status text of a call: an error shows its own text, work in progress shows what the
 * bot is doing, and the other phases have fixed texts.
 */
import { translate } from '../../../i18n/translate';
import { workingText } from './callStatus';
import type { TurnsState } from './createTurnsCall';

const phaseTexts = {
  idle: 'Подключаем…',
  listening: 'Слушаем…',
  transcribing: 'Распознаём речь…',
  sending: 'Отправляем…',
  speaking: 'Бот говорит…',
};

export function getTurnsCallStatus(
  { phase, problem }: TurnsState,
  doing: string | undefined,
): string {
  if (phase === 'error') return problem?.text ?? '';
  if (phase === 'working') return workingText(doing, 'Отправлено в чат · бот работает…');
  return translate(phaseTexts[phase]);
}
