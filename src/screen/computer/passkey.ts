import { parseUrl } from '../browser/browserUrls';

const googleHost = 'accounts.google.com';
const microsoftHosts = ['login.microsoftonline.com', 'login.live.com'];

const googlePasskeyPath = /^\/(?:v\d+\/)?signin\/(?:v\d+\/)?challenge\/(?:pk|sk)(?:\/|$)/;
const microsoftPasskeyPath = /^\/[\w.-]+\/(?:fido|passkey)\b/i;

/**
 * Detects a sign-in page that asks for a passkey. The bot's browser has no access to the user's
 * passkeys.
 */
export function passkeyChallengeKind(address: string): 'google' | 'microsoft' | null {
  const page = parseUrl(address);
  if (page?.host === googleHost && googlePasskeyPath.test(page.pathname)) return 'google';
  if (page && microsoftHosts.includes(page.host) && microsoftPasskeyPath.test(page.pathname)) {
    return 'microsoft';
  }
  return null;
}
