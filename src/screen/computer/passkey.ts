import { parseAddress } from '../browser/addresses';

const googleHost = 'accounts.google.com';
const microsoftHosts = ['login.microsoftonline.com', 'login.live.com'];

const googleStep = /^\/(?:v\d+\/)?signin\/(?:v\d+\/)?challenge\/(?:pk|sk)(?:\/|$)/;
const microsoftStep = /^\/[\w.-]+\/(?:fido|passkey)\b/i;

/** Whose sign-in page asks for a passkey: the bot's browser has none of the user's. */
export function passkeyChallengeKind(address: string): 'google' | 'microsoft' | null {
  const page = parseAddress(address);
  if (page?.host === googleHost && googleStep.test(page.pathname)) return 'google';
  if (page && microsoftHosts.includes(page.host) && microsoftStep.test(page.pathname)) {
    return 'microsoft';
  }
  return null;
}
