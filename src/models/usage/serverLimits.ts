/*
 * Converts the server limits between numbers and editable texts, and works out what a save has to
 * send. `serverLimitsToForm` fills the form, `parseLimitInteger` reads one field back, and
 * `getChangedLimits` compares the results with the saved values. The numeric fields are handled
 * through one shared list, while the switch for archived bots is compared separately.
 */
import { EngineError } from '../../engine/errors';
import type { ServerLimitValues } from '../../engine/records/providerTypes';

export type NumericLimit = Exclude<keyof ServerLimitValues, 'excludeArchivedBots'>;

/**
 * The type does not force this list to be complete. A numeric limit left out here would not be
 * compared with its saved value, and so would not be sent.
 */
export const SERVER_LIMIT_FIELDS: readonly { id: NumericLimit; label: string }[] = [
  { id: 'maxBots', label: 'Максимум ботов' },
  { id: 'fileStorageGb', label: 'Хранилище файлов (ГБ)' },
  { id: 'maxFileSizeMb', label: 'Максимальный размер файла (МБ)' },
  { id: 'maxMcpServers', label: 'Максимум серверов MCP' },
  { id: 'maxSections', label: 'Максимум разделов' },
  { id: 'maxRunningTurns', label: 'Максимум одновременных ходов' },
];

export type ServerLimitForm = Record<NumericLimit, string> & { excludeArchivedBots: boolean };

export const serverLimitsToForm = (config: ServerLimitValues): ServerLimitForm => ({
  maxBots: String(config.maxBots),
  excludeArchivedBots: config.excludeArchivedBots,
  fileStorageGb: String(config.fileStorageGb),
  maxFileSizeMb: String(config.maxFileSizeMb),
  maxMcpServers: String(config.maxMcpServers),
  maxSections: String(config.maxSections),
  maxRunningTurns: String(config.maxRunningTurns),
});

export function parseLimitInteger(text: string): number | null {
  // Empty text, signs and decimal points become 0, which the range check below turns into null. '
  // 0400' gives 400, because `Number` ignores outer spaces and leading zeros.
  const limit = /^\d+$/.test(text.trim()) ? Number(text) : 0;
  return Number.isSafeInteger(limit) && limit >= 1 ? limit : null;
}

/** Returns the valid limits that differ from the saved ones. */
export function getChangedLimits(
  form: ServerLimitForm,
  config: ServerLimitValues,
): Partial<ServerLimitValues> {
  const changes: Partial<ServerLimitValues> = {};
  for (const { id } of SERVER_LIMIT_FIELDS) {
    const limit = parseLimitInteger(form[id]);
    // Invalid input is skipped, not reported, so callers must check validity themselves. With 400
    // saved, ' 0400' adds nothing and '600' adds 600.
    if (limit !== null && limit !== config[id]) changes[id] = limit;
  }
  const { excludeArchivedBots } = form;
  if (excludeArchivedBots !== config.excludeArchivedBots) {
    changes.excludeArchivedBots = excludeArchivedBots;
  }
  return changes;
}

/** Whether the form differs from the saved limits. Invalid input also counts. */
export const isLimitFormTouched = (form: ServerLimitForm, config: ServerLimitValues): boolean =>
  form.excludeArchivedBots !== config.excludeArchivedBots ||
  SERVER_LIMIT_FIELDS.some(({ id }) => form[id].trim() !== String(config[id]));

/** Whether the engine does not support changing its limits. */
export const isLimitsUnsupported = (error: unknown): boolean =>
  error instanceof EngineError && (error.status === 404 || error.status === 405);
