import { fetchEngineJson } from '../../engine/client/engineFetch';
import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { asRecord, collect, isRecord, nonEmptyText } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { importErrorText } from '../hub/importErrorText';
import { MigrationServiceError } from '../service/migrationFetch';

const BASE = '/api/tolva-migration';
export const TIMEOUT_MS = 120_000;

const errorKeys: Record<string, string> = {
  SAME_DATA_DIR: 'mig.kv_err_same_dir',
  SOURCE_BUSY: 'mig.kv_err_busy',
  SOURCE_NOT_FOUND: 'mig.kv_err_not_found',
  BLACKLISTED_PATH: 'mig.kv_err_path',
  SYMLINK_ESCAPE: 'mig.kv_err_path',
  INVALID_SELECTION: 'mig.kv_err_selection',
  CONFIRMATION_REQUIRED: 'mig.kv_err_confirm',
  SHADOW_STATE_MISSING: 'mig.kv_err_shadow_missing',
  ROUTINES_UNAVAILABLE: 'mig.kv_err_routines',
  ROUTINE_ACTIVATION_FAILED: 'mig.kv_err_routines',
  ROUTINE_SCHEDULE_MISSING: 'mig.kv_err_schedule',
};

/**
 * The error code for a device that lacks the permission. Signing in again does not help, so the
 * user gets a text of its own.
 */
export const NOT_ALLOWED = 'not_allowed';

export function kovaErrorText(status: number, code: string): string {
  if (code === NOT_ALLOWED) return engineErrorText(new EngineError('', status, code));
  const isSignedOut = status === 401 || status === 403;
  return translate(errorKeys[code] ?? (isSignedOut ? 'mig.err_signin' : 'mig.err_server'));
}

export class MigrationError extends MigrationServiceError {
  constructor(
    message: string,
    status = 0,
    /** Empty for unknown errors. */
    readonly code = '',
    /** The folders that the engine has searched for Kova. */
    readonly lookedIn: string[] = [],
  ) {
    super(message, status);
  }
}

/** Returns the error text, with the searched folders if Kova was not found. */
export function kovaFailureText(error: unknown): string {
  const folders = error instanceof MigrationError ? error.lookedIn : [];
  const searchedText = translate('Искали здесь: {value0}', { value0: folders.join(', ') });
  return [importErrorText(error), folders.length > 0 && searchedText].filter(Boolean).join(' ');
}

/**
 * Thrown if the engine cannot import from Kova. Callers handle it, so its message is never shown.
 */
export class KovaLocalUnavailable extends Error {}

/** Removes control characters and surrounding spaces from the typed folder path. */
export const cleanSourceDir = (text: string): string =>
  text
    // biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern finds control characters, which a pasted path may contain
    .replace(/[\u0000-\u001f\u007f]/g, '')
    .trim()
    .slice(0, 1024);

/** Returns an empty object for an empty path. The engine then searches the default folders. */
export const folderField = (sourceDir = '') => {
  const source_dir = cleanSourceDir(sourceDir);
  return source_dir ? { source_dir } : {};
};

interface CallOptions {
  headers?: Record<string, string>;
  /** Set for requests that change data. They may have succeeded even if the response was lost. */
  isWriting?: boolean;
}

export async function postKovaLocal(
  path: string,
  body: object,
  { headers, isWriting = false }: CallOptions = {},
): Promise<Record<string, unknown>> {
  const request = { method: 'POST', body: JSON.stringify(body), headers };
  const { ok, status, body: response } = await fetchEngineJson(BASE + path, request, TIMEOUT_MS);
  const { code: errorCode, looked_in } = asRecord(response);
  const isKnown = errorCode === NOT_ALLOWED || Object.hasOwn(errorKeys, String(errorCode));
  const code = isKnown ? String(errorCode) : '';
  const hasNoResponse = status === 0 || status === 408;
  if (!ok && !code) {
    // The engine runs on a computer that the user's account may not access. Signing in again does
    // not help.
    const isOtherComputer = errorCode === 'not_your_computer';
    if (isOtherComputer || [404, 405, 501].includes(status)) throw new KovaLocalUnavailable();
    if (hasNoResponse && !isWriting) throw new KovaLocalUnavailable();
  }
  if (!ok || !isRecord(response)) {
    const text = kovaErrorText(status, code);
    throw new MigrationError(
      text,
      hasNoResponse ? 0 : status,
      code,
      collect(looked_in, nonEmptyText),
    );
  }
  return response;
}
