import { newToken } from '../base/ids';
import type { Engine } from '../context';

const LIFETIME = 30 * 60_000;
const verified = new Map<string, { email: string; expiresAt: number }>();

/**
 * Remembers that a browser has proven an e-mail address that has no account and no invitation
 * yet. Returns the token for that browser.
 */
export function saveVerifiedEmail({ clock }: Pick<Engine, 'clock'>, email: string): string {
  const now = clock.now();
  for (const [old, { expiresAt }] of verified) if (expiresAt < now) verified.delete(old);
  const token = newToken();
  verified.set(token, { email, expiresAt: now + LIFETIME });
  return token;
}

export function findVerifiedEmail(
  { clock }: Pick<Engine, 'clock'>,
  token: string | undefined,
): string | null {
  const known = verified.get(token ?? '');
  return known && known.expiresAt > clock.now() ? known.email : null;
}
