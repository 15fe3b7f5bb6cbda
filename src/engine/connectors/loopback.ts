// The client and the engine both read this: people write the address into their OAuth app.

export const callbackPath = '/mcp-oauth/callback';

/** The port on which this computer waits for the sign-in of one service; it never changes. */
export function loopbackPortFor(url: string): number {
  let hash = 2166136261;
  for (const character of url) hash = Math.imul(hash ^ character.charCodeAt(0), 16777619) >>> 0;
  return 20_000 + (hash % 20_000);
}

export const loopbackCallback = (url: string): string =>
  `http://127.0.0.1:${loopbackPortFor(url)}${callbackPath}`;
