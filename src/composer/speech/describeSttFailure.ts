/*
 * Turns the outcome of a failed transcription into a Russian sentence for the user and a `failure`
 * value of the dictation state. It changes nothing itself, and the time limit is the one thing it
 * reads besides its argument. Placeholders such as {value0} stay in the text and travel with
 * `values`, so the number is filled in later.
 */
import { type DictationNote, type DictationState, NOTHING_HEARD } from './DictationSession';
import { primaryTimeoutMs, type SttFailure } from './sttClient';

/**
 * Returns the message for a failed transcription, and the kind of failure, which decides the
 * offered actions.
 */
export function describeSttFailure(
  result: SttFailure,
): DictationNote & { failure: DictationState['failure'] } {
  switch (result.kind) {
    // Hearing no speech is not treated as a fault, so `failure` stays null and the note alone
    // explains it.
    case 'empty':
      return { failure: null, text: NOTHING_HEARD };
    case 'too-large':
      return {
        failure: 'server',
        text: 'Запись слишком длинная для распознавания (больше 10 МБ). Аудио сохранено — можно прикрепить его.',
      };
    case 'fallback-unavailable':
      return {
        failure: 'prepare',
        text: 'Не удалось подготовить запись к распознаванию. Аудио сохранено — можно прикрепить его.',
      };
    // `transcribeWaiting` compares with exactly this value before it runs the retry, so both
    // places must agree.
    case 'not-configured':
      return {
        failure: 'not-configured',
        text: 'Ключ OpenAI не задан, поэтому речь не распознать. Аудио сохранено. Добавьте API-ключ OpenAI в настройках голоса.',
      };
    case 'cap-reached':
      return {
        failure: 'cap-reached',
        text: 'Лимит расходов исчерпан, поэтому речь не распознать. Аудио сохранено. Поднимите лимит в разделе «Расходы и лимиты» и повторите.',
      };
    // The limit is rounded to whole seconds but never shown as 0: 20 ms rounds to 0 and becomes 1.
    case 'timeout':
      return {
        failure: 'timeout',
        text: 'Распознавание не ответило за {value0} с. Аудио сохранено — можно повторить или прикрепить его.',
        values: { value0: Math.max(1, Math.round(primaryTimeoutMs() / 1000)) },
      };
    case 'network':
      return {
        failure: 'network',
        text: 'Сервер распознавания недоступен. Аудио сохранено — проверьте сеть или настройки голоса.',
      };
    default:
      return {
        failure: 'server',
        text:
          result.status === 503
            ? 'Распознавание временно недоступно (503). Аудио сохранено — нажмите «Повторить» или прикрепите его.'
            : 'Сервис распознавания вернул ошибку ({value0}). Аудио сохранено — проверьте ключ в настройках голоса.',
        values: { value0: result.status },
      };
  }
}
