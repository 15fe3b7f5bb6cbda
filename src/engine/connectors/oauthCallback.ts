// Shared by the client and the engine, because people enter this address in their OAuth app.

export const oauthCallbackPath = '/mcp-oauth/callback';

/**
 * The port on which this computer receives the OAuth callback of a service. It is derived from
 * the URL of the service, so it never changes.
 */
export function loopbackPortFor(url: string): number {
  let hash = 2166136261;
  for (const character of url) hash = Math.imul(hash ^ character.charCodeAt(0), 16777619) >>> 0;
  return 20_000 + (hash % 20_000);
}

export const loopbackCallbackUrl = (url: string): string =>
  `http://127.0.0.1:${loopbackPortFor(url)}${oauthCallbackPath}`;
