import { newToken } from '../base/ids';
import type { Engine } from '../context';

const LIFETIME = 30 * 60_000;
const proven = new Map<string, { email: string; expiresAt: number }>();

/** Remembers that a browser reads the letters of an address that has no way in here yet. */
export function keepProven({ clock }: Pick<Engine, 'clock'>, email: string): string {
  const now = clock.now();
  for (const [old, { expiresAt }] of proven) if (expiresAt < now) proven.delete(old);
  const token = newToken();
  proven.set(token, { email, expiresAt: now + LIFETIME });
  return token;
}

export function provenAddress(
  { clock }: Pick<Engine, 'clock'>,
  token: string | undefined,
): string | null {
  const known = proven.get(token ?? '');
  return known && known.expiresAt > clock.now() ? known.email : null;
}
