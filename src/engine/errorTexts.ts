/*
 * Turns a failed request into a sentence for the user. engineErrorText chooses a Russian source
 * text or a message key by code, connection and status, translates it and remembers the result,
 * which is what isFailureText looks up. Requests that return their failure instead of throwing it
 * pass through classifyFailure first, in failureText or requireValue. redactErrorText is separate:
 * it keeps the engine's own wording and masks parts of it.
 */
import { renamePredecessor } from '../i18n/messageText';
import { translate } from '../i18n/translate';
import type { ApiFailure, ApiResult } from './callApi';
import { classifyFailure } from './client/failure';
import { EngineError } from './errors';

/**
 * Several pairing codes share this text because the remedy is the same: request a new code.
 */
const invalidCodeText = 'Код недействителен или уже использован. Запросите новый код и повторите.';
const botBusyText = 'Бот сейчас работает. Остановите его или дождитесь конца и повторите.';

/**
 * Found by the exact code before the status is looked at, so an entry overrides the general text:
 * pairing_code_rejected_r14 with status 401 does not say that the session has ended. The sentences
 * are also what translate receives, so a changed one needs its translation changed too.
 */
const textsByCode = new Map([
  ['unknown_card_option', 'Этот вариант ответа не поддерживается. Ничего не выполнено.'],
  ['pairing_invalid', invalidCodeText],
  ['pairing_expired', invalidCodeText],
  ['pairing_link_expired', invalidCodeText],
  ['pairing_code_wrong', invalidCodeText],
  ['pairing_bad_request', 'Проверьте код подключения и повторите.'],
  [
    'pairing_code_rejected_r14',
    'Неверный или просроченный код подключения. Запросите новый код и повторите.',
  ],
  [
    'provider_unconfirmed',
    'Не удалось подтвердить готовность провайдера. Проверьте подключение ещё раз.',
  ],
  ['wrong_password', 'Пароль не подходит к этой копии. Проверьте его и повторите.'],
  ['not_a_backup', 'Этот файл — не резервная копия Tolva.'],
  ['damaged_backup', 'Эта резервная копия повреждена. Ничего не изменилось.'],
  ['newer_backup', 'Эту копию записала более новая версия Tolva. Сначала обновите Tolva.'],
  ['disk_full', 'Диск заполнен. Освободите место на компьютере, где работает Tolva, и повторите.'],
  ['data_locked', 'Данные Tolva заняты другой программой. Всё продолжится, когда она закончит.'],
  [
    'data_damaged',
    'База данных Tolva повреждена. Перезапустите Tolva: в терминале будет сказано, что делать.',
  ],
  ['server_unreachable', 'По этому адресу никто не отвечает. Проверьте его и запущен ли сервер.'],
  ['key_refused', 'Сервер не принимает этот ключ.'],
  ['key_missing', 'Этому серверу нужен ключ.'],
  ['server_disconnected', 'Этот сервер отключён. Подключите его снова.'],
  ['github_needs_token', 'Здесь GitHub подключается по токену. Выберите «Использовать токен».'],
  ['server_failed', 'Сервер отвечает, но у него сбой. Повторите чуть позже.'],
  ['model_failed', 'Модель не ответила. Проверьте её в разделе «ИИ и модели» и повторите.'],
  [
    'header_without_value',
    'У каждого заголовка должно быть значение. Введите его и сохраните ещё раз.',
  ],
  [
    'too_many_bots',
    'Для ещё одного бота нет места. Удалите ненужного или поднимите лимит в разделе «Лимиты».',
  ],
  ['too_many_folders', 'Для ещё одной папки нет места. Поднимите лимит в разделе «Лимиты».'],
  [
    'too_many_mcp_servers',
    'Для ещё одного сервера MCP нет места. Поднимите лимит в разделе «Лимиты».',
  ],
  ['storage_full', 'В хранилище файлов нет места. Его размер можно увеличить в разделе «Лимиты».'],
  ['file_too_large', 'Файл больше, чем разрешено в разделе «Лимиты».'],
  ['bot_busy', botBusyText],
  ['thread_busy', botBusyText],
  [
    'not_allowed',
    'С этого устройства можно писать и одобрять. Остальное меняют на устройстве с полными правами.',
  ],
  [
    'not_your_computer',
    'Для этого нужен компьютер, на котором работает Tolva. Это может только его владелец.',
  ],
  ['no_home_network', 'Этот компьютер не подключён к домашней сети.'],
  ['home_address_taken', 'Этот адрес в домашней сети занят другой программой.'],
  [
    'invitation_needed',
    'У этого адреса здесь нет аккаунта. Попросите приглашение у владельца этого Tolva.',
  ],
  ['not_trusted', 'Ответьте на это на устройстве, которым вы уже пользовались.'],
  [
    'device_not_confirmed',
    'Это устройство новое. Подтвердите его на том, которым вы уже пользовались, или войдите здесь с Passkey.',
  ],
  ['step_up_needed', 'Сначала подтвердите это действие с Passkey.'],
  ['lent_bot', 'Этого бота вам дали на время, поэтому копию сделать нельзя.'],
  ['ERR_LEASE_EXPIRED_READONLY', 'Доступ к этому боту закончился. Переписка сохранена.'],
  ['ERR_GRANT_PAUSED', 'Доступ к этому боту на паузе.'],
  ['ERR_CAP_EXCEEDED', 'Выделенный бюджет бота исчерпан.'],
  ['ERR_SPONSOR_QUOTA_EXCEEDED', 'Выделенный бюджет бота исчерпан.'],
  ['card_waiting', 'Сначала ответьте на карточку в диалоге, затем отправьте сообщение.'],
  // The engine sends this sentence in place of an error code.
  ['sendId already belongs to another message', 'Это сообщение уже отправлено.'],
  [
    'offline_mode',
    'Нет связи с Tolva. Без сети работает только очередь сообщений; изменения на сервере станут доступны после подключения.',
  ],
]);

/**
 * Used for status 408 and for aborted requests, which have no status. It has to be defined before
 * the map that reads it.
 */
const timeoutText = 'Ответ занял слишком много времени. Проверьте соединение и повторите.';

/**
 * Consulted last, for errors with a response below 500 and no known code. A status that is not
 * listed, such as 418, gets unknownErrorText.
 */
const textsByStatus = new Map([
  [408, timeoutText],
  [400, 'Проверьте введённые данные и повторите.'],
  [401, 'Сессия закончилась. Подключитесь к Tolva ещё раз.'],
  [403, 'Это действие доступно не каждой сессии. Проверьте свои права доступа.'],
  [404, 'Этих данных больше нет. Обновите раздел.'],
  [409, 'Состояние изменилось. Обновите данные и повторите.'],
  [413, 'Сообщение слишком большое. Сократите его и повторите.'],
  [429, 'Слишком много запросов. Немного подождите и повторите.'],
]);

const unknownErrorText = 'Не удалось выполнить запрос. Проверьте соединение и повторите.';

/**
 * Returns the input for translate, not the final text. The first match wins, so moving a check
 * changes the sentences.
 */
function engineErrorKey(error: EngineError): string {
  // Without the default, a missing code would put the word "undefined" into the searched text.
  const { code = '', message, status, unavailable } = error;
  // The message is searched as well, because this code can stand inside a longer message while the
  // code field holds something else, such as "other".
  if (`${code} ${message}`.includes('ERR_SPONSOR_QUOTA_PROTECTED')) {
    return 'seq85.err_quota_protected';
  }
  const text = textsByCode.get(code);
  // A known code wins even if there was no response: offline_mode with status 0 gets its own
  // sentence, not the general one below.
  if (text) return text;
  if (unavailable || status === 0) {
    return 'Не удаётся связаться с Tolva. Проверьте соединение и повторите.';
  }
  // This code is not in textsByCode because that map is read before the connection check. With
  // status 0 the user should hear about the connection; with 502 this text is more exact than the
  // one for server errors.
  if (code === 'email_connection_failed') {
    return 'Движок не смог подключить почту. Проверьте пароль приложения и серверы.';
  }
  // Covers the whole range from 500, so textsByStatus has no entries for it.
  if (status >= 500) return 'Tolva временно не может выполнить запрос. Повторите позже.';
  return textsByStatus.get(status) ?? unknownErrorText;
}

/**
 * An aborted fetch rejects with a DOMException of this name. Comparing the name also accepts
 * errors that are not instances of this page's own classes.
 */
const isTimeout = (error: unknown) =>
  typeof error === 'object' && error !== null && 'name' in error && error.name === 'AbortError';

/**
 * Grows by distinct sentences, not by errors. Texts in an earlier language stay recognized after
 * translate switches to another.
 */
const returnedTexts = new Set<string>();

/**
 * Returns a sentence for the user, for any error. It never contains the engine's own error text.
 */
export function engineErrorText(error: unknown): string {
  // Applies only to values that are not an EngineError, including null and undefined.
  const fallback = isTimeout(error) ? timeoutText : unknownErrorText;
  const text = translate(error instanceof EngineError ? engineErrorKey(error) : fallback);
  // The translated text is stored, because isFailureText is asked about what the user sees.
  returnedTexts.add(text);
  return text;
}

/** True if `engineErrorText` has returned this text. For code that receives only the text. */
export const isFailureText = (text: string): boolean => returnedTexts.has(text);

/** Like `engineErrorText`, for a request that does not reject. */
export const failureText = ({ status, body }: ApiFailure): string =>
  engineErrorText(classifyFailure('', status, body));

/** Returns the value of a successful request, or throws the error of a failed one. */
export function requireValue<Value>(result: ApiResult<Value>): Value {
  if (result.ok) return result.value;
  // Classified in the same way as in failureText, so a caller that catches this error and passes
  // it to engineErrorText shows the same sentence.
  throw classifyFailure('', result.status, result.body);
}

/** Returns an error text of the engine without the keys, URLs and long ids in it. */
export function redactErrorText(text: string | null | undefined): string {
  // The rule for 32 or more characters comes last. Run first, it would turn the end of a token
  // such as "abc." plus 40 characters into a mask, and the Bearer rule would then add a second
  // mask beside it.
  const redacted = renamePredecessor(
    (text ?? '')
      .replace(/\b(?:key|sk|pk|rk|ak|xai)-[\w-]{6,}/gi, '•••')
      .replace(/Bearer\s+[\w.-]+/gi, 'Bearer •••')
      .replace(/https?:\/\/\S+/gi, '•••')
      .replace(/[\w-]{32,}/g, '•••'),
  )
    .replace(/\s+/g, ' ')
    .trim();
  // The cut follows the masking, since a key cut short could have fewer than the six characters
  // that the first rule needs. With the ellipsis, 158 characters remain.
  return redacted.length > 160 ? `${redacted.slice(0, 157)}…` : redacted;
}
