import { translate } from '../../../i18n/translate';
import { workingText } from './callStatus';
import type { TurnsState } from './createTurnsCall';

const texts = {
  idle: 'Подключаем…',
  listening: 'Слушаем…',
  transcribing: 'Распознаём речь…',
  sending: 'Отправляем…',
  speaking: 'Бот говорит…',
};

/** What a call phrase by phrase does now, or why it does not go on. */
export function turnStatus({ phase, problem }: TurnsState, doing: string | undefined): string {
  if (phase === 'error') return problem?.text ?? '';
  if (phase === 'working') return workingText(doing, 'Отправлено в чат · бот работает…');
  return translate(texts[phase]);
}
