import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { translate } from '../../i18n/translate';

const textsByCode: Record<string, string | undefined> = {
  fish_web_unavailable:
    'Fish Audio Live пока недоступен в вебе. Выберите OpenAI, Gemini или ElevenLabs — или звоните из Tolva Desktop.',
  live_webrtc_unavailable:
    'Этот браузер не поддерживает живые звонки. Откройте Tolva в свежем Chrome или Safari.',
  live_codex_desktop_only: 'Codex Live доступен только в локальном приложении Desktop.',
  live_not_configured: 'Сначала настройте голосовой сервис для звонков.',
  service_refused: 'Голосовой сервис отклонил звонок. Проверьте модель, голос и ключ.',
};

const endings: Record<string, string | undefined> = {
  connection_lost: 'связь с голосовым сервисом прервалась',
  conversation_timeout: 'голосовой сервис закончил разговор',
  relay_unavailable: 'нет связи с Tolva',
};

/** Why a call has ended that nobody has hung up; null where there is nothing to explain. */
export function callEndText(reason: string): string | null {
  const why = endings[reason];
  return why ? translate('Звонок завершён: {value0}', { value0: translate(why) }) : null;
}

const microphoneFailures = ['NotAllowedError', 'NotFoundError', 'NotReadableError'];

/** Fish Audio lets only the desktop app into its calls. */
export const fishUnavailable = () => new EngineError('Not on the web', 0, 'fish_web_unavailable');

/** Why a call could not begin, in words. */
export function callFailureText(error: unknown): string {
  const { code = '' } = error instanceof EngineError ? error : {};
  const text = textsByCode[code];
  if (text) return translate(text);
  // Voice agents speak with the page itself, which has found these words.
  if (error instanceof EngineError && /^(gemini|elevenlabs)_/.test(code)) return error.message;
  if (error instanceof DOMException && microphoneFailures.includes(error.name)) {
    return translate('Микрофон недоступен. Разрешите запись в настройках браузера и повторите.');
  }
  return engineErrorText(error);
}
