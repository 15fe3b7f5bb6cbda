/*
 * Turns what the engine reports about storage into text for the user: failures, category names and
 * job states. The lookups go from specific to general and end in a fallback, so an unknown code,
 * name or state still yields text. Translation happens when a function is called, so the tables
 * themselves hold only the source strings.
 */
import { EngineError } from '../../engine/errors';
import type { StorageJob } from '../../engine/storageRecords';
import { translate } from '../../i18n/translate';

const offline = 'Сервер недоступен. Попробуйте позже.';
const noAccess = 'Доступ запрещён или ресурс недоступен.';
const notSupported = 'На этом сервере пока нет очистки хранилища.';
export const stalePreview = 'Предпросмотр устарел. Запросите новый перед повтором.';

const textsByCode: Record<string, string> = {
  bad_json: 'Ответ сервера повреждён. Попробуйте ещё раз.',
  bad_response: 'Tolva не понимает ответ сервера.',
  PREVIEW_STALE: stalePreview,
};
const textsByStatus: Record<number, string> = {
  409: 'Состояние изменилось. Запросите новый предпросмотр.',
  412: 'Нужно подтверждение Passkey, или аккаунт временно ограничен.',
  429: 'Слишком много запросов. Попробуйте позже.',
  401: noAccess,
  403: noAccess,
};

/** Returns the reason why a storage request failed. */
export function storageErrorText(failure: unknown): string {
  // Anything but an engine error has no status or code to rely on here and gets the offline text.
  if (!(failure instanceof EngineError)) return translate(offline);
  const { status, code = '' } = failure;
  if (status === 404 || status === 501) return translate(notSupported);
  // The code counts before the status: a 409 with PREVIEW_STALE gives the text for a stale
  // preview, a 409 with an unlisted code the general one. Only 404 and 501 are decided before the
  // code is looked at.
  return translate(textsByCode[code] ?? textsByStatus[status] ?? offline);
}

const exactCategories: Record<string, string> = {
  attachments: 'Вложения чатов',
  attachment_originals: 'Оригиналы медиа',
  bot_files: 'Файлы ботов',
  browsers: 'Браузеры ботов',
  conversations: 'История чатов',
  backups: 'Резервные копии',
  settings_and_state: 'Настройки и состояние',
  logs: 'Логи',
  trash: 'Карантин (.trash)',
  quarantine: 'Карантин (.trash)',
};
/**
 * The labels of categories whose exact names are unknown, because they differ between engine
 * versions. The first pattern that matches a part of the name counts.
 */
const categoryParts: [RegExp, string][] = [
  [/media/, 'Медиа'],
  [/archive/, 'Архив'],
  [/trash|quarantine/, 'Карантин (.trash)'],
  [/log/, 'Логи'],
  [/cache/, 'Кэш'],
  [/bot|attachment/, 'Файлы ботов'],
  [/context/, 'Контекст'],
];

export function storageCategoryLabel(kind: string): string {
  if (kind === '') return translate('Другое');
  // "Attachment Originals" becomes attachment_originals and is found by its exact name.
  // "bot-archive" becomes bot_archive, which matches both the archive and the bot pattern and
  // takes the earlier one.
  const key = kind.toLowerCase().replace(/[\s-]+/g, '_');
  const label = exactCategories[key] ?? categoryParts.find(([part]) => part.test(key))?.[1];
  return label ? translate(label) : kind;
}

/**
 * Lists the end states, so a state that is not named here counts as active and its job is still
 * polled.
 */
export const isCleanupJobActive = ({ state }: StorageJob): boolean =>
  !['completed', 'partial', 'failed'].includes(state);

const jobStates: Partial<Record<StorageJob['state'], string>> = {
  completed: 'Завершено',
  partial: 'Завершено частично',
  failed: 'Ошибка',
  running: 'Выполняется',
};

export const cleanupJobStateText = ({ state }: StorageJob): string =>
  translate(jobStates[state] ?? 'В очереди');
