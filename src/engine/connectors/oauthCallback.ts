import { hashText } from '../hashText';

// The path to which a service redirects after the user has signed in there. Users enter this
// address in their own OAuth app, so it must never change.

export const oauthCallbackPath = '/mcp-oauth/callback';

/**
 * The port on which this computer receives the OAuth callback of a service. It is derived from
 * the URL of the service, so it never changes.
 */
export const loopbackPortFor = (url: string): number => 20_000 + (hashText(url) % 20_000);

export const loopbackCallbackUrl = (url: string): string =>
  `http://127.0.0.1:${loopbackPortFor(url)}${oauthCallbackPath}`;
