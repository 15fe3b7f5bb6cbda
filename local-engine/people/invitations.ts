import { Refusal } from '../base/http/refusal';
import type { Engine, Workspace } from '../context';

const LIFETIME = 14 * 24 * 3600_000;

/** Lets whoever reads the letters of an address open an account. Inviting again makes it last. */
export function invite(w: Workspace, email: string): void {
  w.db.run(
    `INSERT INTO invitations (email, accountId, expiresAt) VALUES (?, ?, ?)
      ON CONFLICT (email) DO UPDATE SET accountId = excluded.accountId, expiresAt = excluded.expiresAt`,
    email.trim().toLowerCase(),
    w.accountId,
    w.clock.now() + LIFETIME,
  );
}

/** Refuses an address that has no account here and was not asked to make one. */
export function needWelcome(engine: Engine, email: string): void {
  if (engine.settings.isOpen) return;
  const isKnown = engine.db.first(
    `SELECT 1 FROM accounts WHERE email = ?
      UNION SELECT 1 FROM invitations WHERE email = ? AND expiresAt > ?`,
    email,
    email,
    engine.clock.now(),
  );
  if (isKnown) return;
  const text = 'This address has no account here. Ask the owner of this Tolva for an invitation.';
  throw new Refusal(403, 'invitation_needed', text);
}
