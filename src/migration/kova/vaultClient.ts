import { fetchEngineJson } from '../../engine/client/engineFetch';
import { asRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { folderField, kovaErrorText, NOT_ALLOWED, TIMEOUT_MS } from './kovaFetch';
import {
  normalizeVaultPreview,
  normalizeVaultTransferResult,
  type VaultTransferPreview,
  type VaultTransferResult,
} from './vaultRecords';
import type { VaultTransferRequest } from './vaultSelection';

const errorKeys: Record<string, string> = {
  SAME_DATA_DIR: 'vault87.err_same_dir',
  SYMLINK_ESCAPE: 'vault87.err_path',
  SOURCE_KEY_MISSING: 'vault87.err_source',
  SOURCE_VAULT_UNREADABLE: 'vault87.err_source',
  TARGET_VAULT_UNREADABLE: 'vault87.err_target',
  SAME_VAULT_KEY: 'vault87.err_same_key',
  CONFIRMATION_REQUIRED: 'vault87.err_confirm',
  INVALID_PREVIEW_TOKEN: 'vault87.err_expired',
};

/**
 * Thrown if the engine cannot copy the vault. That works only if Kova is on the engine's own
 * computer.
 */
export class VaultLocalOnly extends Error {}

export class VaultTransferError extends Error {
  constructor(
    message: string,
    /** True if the preview may no longer show what the vaults contain. */
    readonly isExpired = false,
  ) {
    super(message);
  }
}

const lostAnswerText =
  'Ответ не пришёл. Возможно, всё уже перенесено: нажмите «Посмотреть ещё раз», и будет видно, чего не хватает.';

const serverError = () => new VaultTransferError(translate('vault87.err_server'));

async function postVaultTransfer(path: string, body: object): Promise<unknown> {
  const request = { method: 'POST', body: JSON.stringify(body) };
  const address = `/api/tolva-migration/vault${path}`;
  const { ok, status, body: response } = await fetchEngineJson(address, request, TIMEOUT_MS);
  if (ok) return response;
  const code = String(asRecord(response).code);
  const messageKey = Object.hasOwn(errorKeys, code) ? errorKeys[code] : undefined;
  if (messageKey) {
    throw new VaultTransferError(translate(messageKey), code === 'INVALID_PREVIEW_TOKEN');
  }
  if (code === NOT_ALLOWED) throw new VaultTransferError(kovaErrorText(status, code));
  if (path === '/transfer' && [0, 408].includes(status)) {
    throw new VaultTransferError(translate(lostAnswerText), true);
  }
  if (code === 'LOCAL_VAULT_ONLY' || [0, 403, 404, 405, 408, 501].includes(status)) {
    throw new VaultLocalOnly();
  }
  if (status !== 401) throw serverError();
  throw new VaultTransferError(translate('vault87.err_signin'));
}

/** Lists the items in the vault of Kova, without their values. */
export async function discoverVault(sourceDir: string): Promise<VaultTransferPreview> {
  const preview = normalizeVaultPreview(
    await postVaultTransfer('/discover', folderField(sourceDir)),
  );
  if (!preview) throw serverError();
  return preview;
}

/** Copies the selected items. The engine reads and writes both vaults itself. */
export async function transferVault(request: VaultTransferRequest): Promise<VaultTransferResult> {
  const result = normalizeVaultTransferResult(await postVaultTransfer('/transfer', request));
  if (!result) throw serverError();
  return result;
}
