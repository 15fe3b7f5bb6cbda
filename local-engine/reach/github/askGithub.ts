/*
 * Sends one request to GitHub and turns the outcome into a status and a body, so that callers
 * branch on the status instead of catching network errors. A caller reads the token with
 * `readToken`, turns it into headers with `githubHeaders` and hands them in; `askGithub` adds no
 * token by itself.
 */
import { anySignal } from '../../base/anySignal';
import { patient } from '../../base/patience';
import type { Workspace } from '../../context';
import { listSecrets, openSecret } from '../../homes/safe/secrets';
import { practiceGithub } from '../played/practiceGithub';

export const GITHUB_SITE = 'https://github.com';
export const GITHUB_API = 'https://api.github.com';

const PATIENCE = patient(20_000);

/** Where GitHub is reached: a test may play it on this computer. */
export function placeOf({ settings }: Workspace, address: string): string {
  const { playedAt } = settings.github;
  // Both hosts lead to the same `playedAt`; only scheme and host are exchanged, so path and query
  // stay.
  return playedAt ? address.replace(/^https:\/\/(api\.)?github\.com/, playedAt) : address;
}

/** The token with which the user lets Tolva in. */
export function readToken(w: Workspace): string | undefined {
  const secret = listSecrets(w, 'github').find(({ name }) => name === 'token');
  return secret && openSecret(w, 'github', secret.id);
}

export const githubHeaders = (token: string | undefined): Record<string, string> => ({
  accept: 'application/vnd.github+json',
  'user-agent': 'Tolva',
  'x-github-api-version': '2022-11-28',
  ...(token && { authorization: `Bearer ${token}` }),
});

export interface GithubAnswer {
  status: number;
  body: unknown;
}

/** Asks once. A failure to reach GitHub is an answer with the status 0. */
export async function askGithub(
  w: Workspace,
  address: string,
  { headers, fields }: { headers?: Record<string, string>; fields?: object } = {},
): Promise<GithubAnswer> {
  const { isTest, github } = w.settings;
  // A test without `playedAt` never reaches `fetch`.
  const send = isTest && !github.playedAt ? practiceGithub(w) : fetch;
  try {
    const response = await send(placeOf(w, address), {
      headers: { accept: 'application/json', 'content-type': 'application/json', ...headers },
      signal: anySignal(w.ending, AbortSignal.timeout(PATIENCE)),
      ...(fields && { method: 'POST', body: JSON.stringify(fields) }),
    });
    // A body that is not JSON becomes null but the status stays: an HTML error page with 502 gives
    // status 502 and body null.
    return { status: response.status, body: await response.json().catch(() => null) };
  } catch {
    return { status: 0, body: null };
  }
}
