/*
 * Turns what went wrong with a voice call into translated text for the user. A caught error is
 * matched by its engine code first, then by its type, and what remains goes to `speechErrorText`,
 * while the reason for an ended call is looked up in a table of its own. The tables hold
 * untranslated texts, so `translate` runs at each lookup.
 */
import { EngineError } from '../../engine/errors';
import { translate } from '../../i18n/translate';
import { speechErrorText } from '../../models/voice/speechErrorText';

const textsByErrorCode: Record<string, string | undefined> = {
  fish_web_unavailable:
    'Fish Audio Live пока недоступен в вебе. Выберите OpenAI, Gemini или ElevenLabs — или звоните из Tolva Desktop.',
  live_webrtc_unavailable:
    'Этот браузер не поддерживает живые звонки. Откройте Tolva в свежем Chrome или Safari.',
  live_codex_desktop_only: 'Codex Live доступен только в локальном приложении Desktop.',
  live_not_configured: 'Сначала настройте голосовой сервис для звонков.',
  service_refused: 'Голосовой сервис отклонил звонок. Проверьте модель, голос и ключ.',
};

const textsByEndReason: Record<string, string | undefined> = {
  connection_lost: 'связь с голосовым сервисом прервалась',
  conversation_timeout: 'голосовой сервис закончил разговор',
  relay_unavailable: 'нет связи с Tolva',
  engine_restarted: 'Tolva перезапустилась',
};

/** Explains why a call ended by itself. Returns null if there is nothing to explain. */
export function callEndText(reason: string): string | null {
  // An unknown reason gives null, and `endCall` in the call store then leaves the shown error as
  // it is.
  const reasonText = textsByEndReason[reason];
  return reasonText
    ? translate('Звонок завершён: {value0}', { value0: translate(reasonText) })
    : null;
}

export const micDisconnectedText = (): string =>
  translate('Микрофон отключился, и бот вас не слышит. Подключите его и позвоните ещё раз.');

/**
 * Names of the `DOMException`s with which `getUserMedia` reports a refusal, a missing device and a
 * device that cannot be read.
 */
const microphoneErrors = ['NotAllowedError', 'NotFoundError', 'NotReadableError'];

/** Calls with Fish Audio work only in the desktop app. */
export const createFishUnavailableError = () =>
  new EngineError('Not on the web', 0, 'fish_web_unavailable');

export function callErrorText(error: unknown): string {
  // Other errors get a code without a table entry, so they fall through to the checks below.
  const { code = '' } = error instanceof EngineError ? error : {};
  const text = textsByErrorCode[code];
  if (text) return translate(text);
  // The clients of the voice agents create these errors with a translated message.
  if (error instanceof EngineError && /^(gemini|elevenlabs)_/.test(code)) return error.message;
  if (error instanceof DOMException && microphoneErrors.includes(error.name)) {
    return translate('Микрофон недоступен. Разрешите запись в настройках браузера и повторите.');
  }
  return speechErrorText(error);
}
