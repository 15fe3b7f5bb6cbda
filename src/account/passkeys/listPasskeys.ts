/*
 * Loads the account's passkeys and sign-in status from the engine and turns the loosely typed
 * answer into a `PasskeyStatus` with defaults for missing fields. `listPasskeys` makes the request
 * and passes each entry through `normalizePasskey`. Request failures reach the caller as a
 * `PasskeyError496`.
 */
import type { RequestCore } from '../../engine/client/requestCore';
import { asRecord, asSentText, asTrue, collect, nonEmptyText } from '../../engine/records/coerce';
import { callPasskeyApi } from './callPasskeyApi';
import { isWebAuthnAvailable } from './webAuthn';

export interface PasskeyItem {
  id: string;
  credentialId: string;
  label: string;
  createdAt: string | null;
  lastUsedAt: string | null;
  /** Revoked passkeys stay in the list as history. */
  revokedAt: string | null;
  /** The passkey is synced to the user's other devices. */
  backedUp: boolean;
  transports: string[];
}

export interface PasskeyStatus {
  ok: boolean;
  /** The host name that the passkeys are bound to. */
  rpId: string;
  /** Whether both the engine and this browser support passkeys. */
  supported: boolean;
  items: PasskeyItem[];
  recovery2fa: {
    passkeyEnabled: boolean;
    totpAvailable: boolean;
    totpEnabled: boolean;
  };
}

/**
 * Returns null for an entry without an `id` or `credentialId`, which keeps it out of the list.
 * Other missing fields do not reject the entry.
 */
function normalizePasskey(value: unknown): PasskeyItem | null {
  const raw = asRecord(value);
  const id = nonEmptyText(raw.id);
  const credentialId = nonEmptyText(raw.credentialId);
  if (id === null || credentialId === null) return null;
  return {
    id,
    credentialId,
    label: nonEmptyText(raw.label) ?? 'Passkey',
    createdAt: nonEmptyText(raw.createdAt),
    lastUsedAt: nonEmptyText(raw.lastUsedAt),
    revokedAt: nonEmptyText(raw.revokedAt),
    backedUp: asTrue(raw.backedUp),
    transports: collect(raw.transports, nonEmptyText),
  };
}

export async function listPasskeys(client: Pick<RequestCore, 'send590'>): Promise<PasskeyStatus> {
  const answer = await callPasskeyApi(client, '');
  const items = collect(answer.items, normalizePasskey);
  const recovery = asRecord(answer.recovery2fa);
  // `supported` and `totpAvailable` are turned off only by an explicit `false` from the engine, so
  // a missing field leaves them on. `passkeyEnabled` is also true if at least one listed passkey
  // is not revoked, whatever the engine's flag says.
  return {
    ok: asTrue(answer.ok),
    rpId: asSentText(answer.rpId),
    supported: answer.supported !== false && isWebAuthnAvailable(),
    items,
    recovery2fa: {
      passkeyEnabled:
        asTrue(recovery.passkeyEnabled) || items.some(({ revokedAt }) => revokedAt === null),
      totpAvailable: recovery.totpAvailable !== false,
      totpEnabled: asTrue(recovery.totpEnabled),
    },
  };
}
