import type { TolvaMobileNative } from '../native';
import { noteChosenServer } from '../outbox/workspaces';
import { DEFAULT_TOLVA_CLOUD_ORIGIN, validateTolvaServerOrigin } from './origin';
import { originScopeHash } from './originScopeHash';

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

const short = (text: unknown, otherwise: string) =>
  (typeof text === 'string' && text ? text : otherwise).slice(0, 120);

const isNumber = (value: unknown): value is number => Number.isFinite(value);

interface Options {
  /** The server until the user has chosen one. */
  otherwise?: string | null;
  onChosen?: (origin: string) => void;
}

/** Keeps the server and, for each server, the device's credential in the phone's safe. */
export function createSecureStorage(
  plugin: TolvaMobileNative,
  { otherwise = DEFAULT_TOLVA_CLOUD_ORIGIN, onChosen = noteChosenServer }: Options = {},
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

    /** Null without a cloud, until the user has chosen a server. */
    async getServerOrigin(): Promise<string | null> {
      if (current) return current;
      const stored = await read(ORIGIN_STORAGE_KEY);
      try {
        current ??= validateTolvaServerOrigin(stored).origin;
      } catch {
        current ??= otherwise;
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
        serverName: short(meta.serverName, hostname),
        sessionId: short(meta.sessionId, ''),
        deviceLabel: short(meta.deviceLabel, 'Tolva Mobile'),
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

    /** With the credential that was refused, a newer one stays. Answers whether one has gone. */
    async clearDeviceCredential(rawOrigin: string, refused?: string): Promise<boolean> {
      const { origin } = validateTolvaServerOrigin(rawOrigin);
      if (refused !== undefined && (await getDeviceCredential(origin)) !== refused) return false;
      for (const key of [credentialKey(origin), metaKey(origin)]) {
        await plugin.secureDelete({ key }).catch(() => {});
      }
      return true;
    },
  };
}

export type SecureStorage = ReturnType<typeof createSecureStorage>;
