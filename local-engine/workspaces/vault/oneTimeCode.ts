import { TOTP, URI } from 'otpauth';

/**
 * Generates the current TOTP code from what the user has copied from a site: the secret key, or
 * the whole `otpauth:` address of the QR code. Returns null if the text is neither.
 */
export function generateOneTimeCode(stored: string, now: number): string | null {
  const text = stored.trim();
  try {
    const generator = /^otpauth:/i.test(text)
      ? URI.parse(text)
      : new TOTP({ secret: text.replace(/[\s-]/g, '').toUpperCase() });
    return generator instanceof TOTP ? generator.generate({ timestamp: now }) : null;
  } catch {
    return null;
  }
}
