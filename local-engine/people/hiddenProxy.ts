import type { Context } from 'hono';
import { detectProxy } from '../base/http/detectProxy';
import { remoteNetworkOf } from '../base/http/remoteListener';
import { isThisComputer } from '../base/http/requestGuard';
import { type ApiEnv, type Engine, workspaceOf } from '../context';
import { revokeOwnerCodes } from './pairing';
import { printPairingCode } from './printPairingCode';
import { endSession, LOOPBACK_ACCOUNT, listSessions } from './sessions';

/**
 * Detects a proxy that passes on requests of strangers as if they came from this computer. The
 * owner needs no sign-in there, so strangers would get the owner's rights. Only some of the
 * requests reveal the proxy. The first one that does makes everybody sign in, until the engine
 * restarts. Webhooks may come through any proxy.
 */
export function detectHiddenProxy(engine: Engine, c: Context<ApiEnv>): void {
  const { settings } = engine;
  const looksLikeOwner =
    isThisComputer(c.req.header('host')) &&
    remoteNetworkOf(c.env.incoming.socket) === null &&
    !c.req.path.startsWith('/hooks/');
  const sign = !settings.needsSignIn && looksLikeOwner ? detectProxy(c.env.incoming) : null;
  if (sign === null) return;
  settings.needsSignIn = true;
  console.log(`A proxy forwards requests without their original host name (detected by ${sign.text}).
Visitors could act as the owner, so everybody must now sign in until Tolva restarts.
Configure the proxy as described in docs/engine.md, "Behind a proxy", and restart Tolva.`);
  if (sign.isIntermittent) {
    console.log(`Visitors may already have acted as the owner. Devices added since then are signed out.
Check under Settings, Passkeys and 2FA that all passkeys are yours.`);
  }
  const end = () => {
    revokeOwnerCodes(engine);
    if (sign.isIntermittent) revokeOpenAccess(engine);
  };
  void engine.db
    .retryUntilStored(() => engine.db.transaction(end))
    .then(() => printPairingCode(engine));
}

/**
 * Database key of the time since which requests from this computer count as the owner's without a
 * sign-in. The value is empty while everybody has to sign in.
 */
const NO_SIGN_IN_SINCE = 'ownerUnaskedSince';

/**
 * Records that requests from this computer count as the owner's again. Does nothing unless a
 * detected proxy has emptied the value.
 */
export function recordOpenAccess({ db, clock, settings }: Engine): void {
  if (settings.needsSignIn) return;
  db.run(
    "UPDATE meta SET value = ? WHERE key = ? AND value = ''",
    String(clock.now()),
    NO_SIGN_IN_SINCE,
  );
}

/** Signs out all devices that strangers may have added as the owner. */
function revokeOpenAccess(engine: Engine): void {
  const { db } = engine;
  const w = workspaceOf(engine, LOOPBACK_ACCOUNT);
  const since = db.first<{ value: string }>(
    'SELECT value FROM meta WHERE key = ?',
    NO_SIGN_IN_SINCE,
  )?.value;
  for (const { id, createdAt } of listSessions(w)) {
    if (createdAt >= Number(since ?? 0)) endSession(w, id, 'removed');
  }
  const telegrams = 'SELECT telegramId FROM sessions WHERE telegramId IS NOT NULL';
  const left = [
    `telegramLinks WHERE telegramId NOT IN (${telegrams})`,
    'knownBrowsers WHERE sessionId NOT IN (SELECT id FROM sessions)',
  ];
  for (const rows of left) db.run(`DELETE FROM ${rows} AND accountId = ?`, w.accountId);
  db.run("INSERT OR REPLACE INTO meta (key, value) VALUES (?, '')", NO_SIGN_IN_SINCE);
}
