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

const microphoneFailures = ['NotAllowedError', 'NotFoundError', 'NotReadableError'];

/** Why a call could not begin, in words. */
export function callFailureText(error: unknown): string {
  const text = error instanceof EngineError && textsByCode[error.code ?? ''];
  if (text) return translate(text);
  if (error instanceof DOMException && microphoneFailures.includes(error.name)) {
    return translate('Микрофон недоступен. Разрешите запись в настройках браузера и повторите.');
  }
  return engineErrorText(error);
}
