import { TOTP, URI } from 'otpauth';

/** The code that a site asks for now, from what its user has copied there: the key in letters, or the
 * whole address behind the square code. Null when it is neither. */
export function oneTimeCode(stored: string, now: number): string | null {
  const text = stored.trim();
  try {
    const made = /^otpauth:/i.test(text)
      ? URI.parse(text)
      : new TOTP({ secret: text.replace(/[\s-]/g, '').toUpperCase() });
    return made instanceof TOTP ? made.generate({ timestamp: now }) : null;
  } catch {
    return null;
  }
}
