import { repeat } from '../../base/repeat';
import { type Engine, workspaceOf } from '../../context';
import { listBlocked } from '../../people/accountInvites';

const CHECK_INTERVAL = 1000;

/**
 * Stops the turns of accounts whose invitation was revoked, and continues their queued messages
 * once they are invited again. It polls the database, because the owner changes invitations from
 * the command line, in another process.
 */
export function watchRevokedAccounts(engine: Engine): NodeJS.Timeout {
  let before = listBlocked(engine);
  return repeat(CHECK_INTERVAL, () => {
    const revoked = listBlocked(engine);
    for (const id of revoked) for (const turn of engine.turns.listByAccount(id)) turn.stop();
    const restored = before.filter((id) => !revoked.includes(id));
    before = revoked;
    for (const id of restored) engine.turns.resumeQueued(workspaceOf(engine, id));
  });
}
