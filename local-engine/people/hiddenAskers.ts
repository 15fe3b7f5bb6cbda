import type { Context } from 'hono';
import { wayOf } from '../base/http/door';
import { isLoopbackName } from '../base/http/guard';
import { signOfProxy } from '../base/http/proxy';
import { type ApiEnv, type Engine, workspaceOf } from '../context';
import { withdrawOwnerCodes } from './pairing';
import { endSession, LOOPBACK_ACCOUNT, listSessions } from './sessions';
import { printStartCode } from './startCode';

/**
 * A proxy that names this computer as the host makes strangers look like its owner, and not each of
 * their calls gives it away. So the first one that does ends the owner's way in without a sign-in,
 * until the engine starts again. Services that wake bots may come by any proxy.
 */
export function watchForProxy(engine: Engine, c: Context<ApiEnv>): void {
  const { settings } = engine;
  const isOwnersWay =
    isLoopbackName(c.req.header('host')) &&
    wayOf(c.env.incoming.socket) === null &&
    !c.req.path.startsWith('/hooks/');
  const sign = !settings.needsSignIn && isOwnersWay ? signOfProxy(c.env.incoming) : null;
  if (sign === null) return;
  settings.needsSignIn = true;
  console.log(`A proxy leads others here as if they sat at this computer (${sign.text}).
From now on everybody signs in, also at this computer, until Tolva starts again.
What the proxy must pass on stands in docs/engine.md, "Behind a proxy".`);
  if (sign.isSilent) {
    console.log(`Others may have come as the owner before: all devices that were let in meanwhile are out.
Look under Settings, Account whether all passkeys there are yours.`);
  }
  const end = () => {
    withdrawOwnerCodes(engine);
    if (sign.isSilent) endUnasked(engine);
  };
  void engine.db.insist(() => engine.db.transaction(end)).then(() => printStartCode(engine));
}

/** Since when whoever seems to sit at this computer is its owner; empty while everybody signs in. */
const SINCE = 'ownerUnaskedSince';

/** Once a proxy has been found, devices are let in by proof alone. A new start ends that. */
export function noteUnasked({ db, clock, settings }: Engine): void {
  if (settings.needsSignIn) return;
  db.run("UPDATE meta SET value = ? WHERE key = ? AND value = ''", String(clock.now()), SINCE);
}

/** Puts out the devices that strangers may have let in as the owner. */
function endUnasked(engine: Engine): void {
  const { db } = engine;
  const w = workspaceOf(engine, LOOPBACK_ACCOUNT);
  const since = db.first<{ value: string }>('SELECT value FROM meta WHERE key = ?', SINCE)?.value;
  for (const { id, createdAt } of listSessions(w)) {
    if (createdAt >= Number(since ?? 0)) endSession(w, id, 'putOut');
  }
  const telegrams = 'SELECT telegramId FROM sessions WHERE telegramId IS NOT NULL';
  const left = [
    `telegramLinks WHERE telegramId NOT IN (${telegrams})`,
    'knownBrowsers WHERE sessionId NOT IN (SELECT id FROM sessions)',
  ];
  for (const rows of left) db.run(`DELETE FROM ${rows} AND accountId = ?`, w.accountId);
  db.run("INSERT OR REPLACE INTO meta (key, value) VALUES (?, '')", SINCE);
}
