import type { Context } from 'hono';
import { wayOf } from '../base/http/door';
import { isLoopbackName } from '../base/http/guard';
import { signOfProxy } from '../base/http/proxy';
import type { ApiEnv, Engine } from '../context';
import { withdrawOwnerCodes } from './pairing';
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
  console.log(`A proxy leads others here as if they sat at this computer (${sign}).
From now on everybody signs in, also at this computer, until Tolva starts again.
What the proxy must pass on stands in docs/engine.md, "Behind a proxy".`);
  void engine.db.insist(() => withdrawOwnerCodes(engine)).then(() => printStartCode(engine));
}
