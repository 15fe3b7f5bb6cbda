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

/** This device may not do it. Signing in again would not help. */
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
    /** Empty for a failure that has no name. */
    readonly code = '',
    /** Where the engine has looked for Kova. */
    readonly lookedIn: string[] = [],
  ) {
    super(message, status);
  }
}

/** Why something failed, and where the engine has looked when it found nothing. */
export function kovaFailureText(error: unknown): string {
  const places = error instanceof MigrationError ? error.lookedIn : [];
  const looked = translate('Искали здесь: {value0}', { value0: places.join(', ') });
  return [importErrorText(error), places.length > 0 && looked].filter(Boolean).join(' ');
}

/** The engine knows no way from Kova. It is never shown. */
export class KovaLocalUnavailable extends Error {}

/** The folder as the user has typed it. */
export const cleanSourceDir = (text: string): string =>
  text
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they come with a pasted path
    .replace(/[\u0000-\u001f\u007f]/g, '')
    .trim()
    .slice(0, 1024);

/** Absent where the engine shall look by itself. */
export const folderField = (sourceDir = '') => {
  const source_dir = cleanSourceDir(sourceDir);
  return source_dir ? { source_dir } : {};
};

interface Call {
  headers?: Record<string, string>;
  /** Whether the engine may have done something although its answer is lost. */
  isWriting?: boolean;
}

export async function postKovaLocal(
  path: string,
  body: object,
  { headers, isWriting = false }: Call = {},
): Promise<Record<string, unknown>> {
  const request = { method: 'POST', body: JSON.stringify(body), headers };
  const { ok, status, body: answer } = await fetchEngineJson(BASE + path, request, TIMEOUT_MS);
  const { code: named, looked_in } = asRecord(answer);
  const isKnown = named === NOT_ALLOWED || Object.hasOwn(errorKeys, String(named));
  const code = isKnown ? String(named) : '';
  const isSilent = status === 0 || status === 408;
  if (!ok && !code) {
    // Another account of the same engine: signing in again would not help.
    const isElsewhere = named === 'not_your_computer';
    if (isElsewhere || [404, 405, 501].includes(status)) throw new KovaLocalUnavailable();
    if (isSilent && !isWriting) throw new KovaLocalUnavailable();
  }
  if (!ok || !isRecord(answer)) {
    const text = kovaErrorText(status, code);
    throw new MigrationError(text, isSilent ? 0 : status, code, collect(looked_in, nonEmptyText));
  }
  return answer;
}
