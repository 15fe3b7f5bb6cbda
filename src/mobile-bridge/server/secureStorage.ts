import type { TolvaMobileNative } from '../nativePlatform';
import { saveChosenServer } from '../outbox/switchWorkspace';
import { originScopeHash } from './originScopeHash';
import { DEFAULT_TOLVA_CLOUD_ORIGIN, validateTolvaServerOrigin } from './serverOrigin';

const ORIGIN_STORAGE_KEY = 'tolva.mobile.server_origin.v1';
const CREDENTIAL_KEY_PREFIX = 'tolva.mobile.cred.v1:';
const SESSION_META_PREFIX = 'tolva.mobile.meta.v1:';

export interface SessionMeta {
  serverOrigin: string;
  serverName: string;
  sessionId: string;
  deviceLabel: string;
  pairedAt: number;
  expiresAt?: number;
}

const truncate = (text: unknown, fallback: string) =>
  (typeof text === 'string' && text ? text : fallback).slice(0, 120);

const isNumber = (value: unknown): value is number => Number.isFinite(value);

interface SecureStorageOptions {
  /** The server that is used until the user chooses one. */
  defaultOrigin?: string | null;
  onChosen?: (origin: string) => void;
}

/** Stores the current server and the credential for each server in the phone's secure storage. */
export function createSecureStorage(
  plugin: TolvaMobileNative,
  {
    defaultOrigin = DEFAULT_TOLVA_CLOUD_ORIGIN,
    onChosen = saveChosenServer,
  }: SecureStorageOptions = {},
) {
  let current: string | null = null;

  const read = (key: string) =>
    plugin.secureGet({ key }).then(
      ({ value }) => value || null,
      () => null,
    );
  const credentialKey = (origin: string) => CREDENTIAL_KEY_PREFIX + originScopeHash(origin);
  const metaKey = (origin: string) => SESSION_META_PREFIX + originScopeHash(origin);

  async function getDeviceCredential(rawOrigin: string): Promise<string | null> {
    return read(credentialKey(validateTolvaServerOrigin(rawOrigin).origin));
  }

  return {
    getDeviceCredential,

    /** Returns null if the user has not chosen a server and the build has no cloud host. */
    async getServerOrigin(): Promise<string | null> {
      if (current) return current;
      const stored = await read(ORIGIN_STORAGE_KEY);
      try {
        current ??= validateTolvaServerOrigin(stored).origin;
      } catch {
        current ??= defaultOrigin;
      }
      return current;
    },

    async setServerOrigin(rawOrigin: string) {
      const check = validateTolvaServerOrigin(rawOrigin);
      await plugin.secureSet({ key: ORIGIN_STORAGE_KEY, value: check.origin });
      current = check.origin;
      onChosen(check.origin);
      return check;
    },

    async setDeviceCredential(
      rawOrigin: string,
      token: unknown,
      meta: Partial<Record<keyof SessionMeta, unknown>>,
    ): Promise<void> {
      const { origin, hostname } = validateTolvaServerOrigin(rawOrigin);
      if (typeof token !== 'string' || token.length < 16) throw new Error('ERR_INVALID_CREDENTIAL');
      const record: SessionMeta = {
        serverOrigin: origin,
        serverName: truncate(meta.serverName, hostname),
        sessionId: truncate(meta.sessionId, ''),
        deviceLabel: truncate(meta.deviceLabel, 'Tolva Mobile'),
        pairedAt: isNumber(meta.pairedAt) ? meta.pairedAt : Date.now(),
        ...(isNumber(meta.expiresAt) && { expiresAt: meta.expiresAt }),
      };
      await plugin.secureSet({ key: credentialKey(origin), value: token });
      await plugin.secureSet({ key: metaKey(origin), value: JSON.stringify(record) });
    },

    async getSessionMeta(rawOrigin: string): Promise<SessionMeta | null> {
      const { origin } = validateTolvaServerOrigin(rawOrigin);
      try {
        return JSON.parse((await read(metaKey(origin))) ?? 'null');
      } catch {
        return null;
      }
    },

    /**
     * With `rejectedCredential`, it deletes only that credential, so that a newer one stays.
     * Returns true if a credential was deleted.
     */
    async clearDeviceCredential(rawOrigin: string, rejectedCredential?: string): Promise<boolean> {
      const { origin } = validateTolvaServerOrigin(rawOrigin);
      if (
        rejectedCredential !== undefined &&
        (await getDeviceCredential(origin)) !== rejectedCredential
      )
        return false;
      for (const key of [credentialKey(origin), metaKey(origin)]) {
        await plugin.secureDelete({ key }).catch(() => {});
      }
      return true;
    },
  };
}

export type SecureStorage = ReturnType<typeof createSecureStorage>;
