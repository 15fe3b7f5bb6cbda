/*
 * Sends the requests to GitHub and reads the token they need from the vault. Callers pass GitHub's
 * real addresses, which are replaced only on sending if a test server is set. Failures do not
 * throw but arrive as status 0, so each caller has to check the status.
 */
import { anySignal } from '../../base/anySignal';
import { scaleTimeout } from '../../base/scaleTimeout';
import type { Workspace } from '../../context';
import { decryptSecret, listSecrets } from '../../workspaces/vault/secrets';
import { limitResponse, MAX_TEXT_BYTES } from '../responseLimit';
import { simulatedGithub } from '../simulated/simulatedGithub';

export const GITHUB_SITE = 'https://github.com';
export const GITHUB_API = 'https://api.github.com';

const TIMEOUT_MS = scaleTimeout(20_000);

/** Replaces GitHub's address by that of a simulated server in tests. */
export function resolveGithubUrl({ settings }: Workspace, address: string): string {
  const { testUrl } = settings.github;
  // The site and the API both lead to the one test server, which can tell them apart only by their
  // paths.
  return testUrl ? address.replace(/^https:\/\/(api\.)?github\.com/, testUrl) : address;
}

export function readGithubToken(w: Workspace): string | undefined {
  const secret = listSecrets(w, 'github').find(({ name }) => name === 'token');
  return secret && decryptSecret(w, 'github', secret.id);
}

/**
 * Without a token the authorization is left out entirely.
 */
export const githubHeaders = (token: string | undefined): Record<string, string> => ({
  accept: 'application/vnd.github+json',
  'user-agent': 'Tolva',
  'x-github-api-version': '2022-11-28',
  ...(token && { authorization: `Bearer ${token}` }),
});

export interface GithubResponse {
  status: number;
  body: unknown;
}

/** Sends one request without retries. If GitHub cannot be reached, the result has the status 0. */
export async function requestGithub(
  w: Workspace,
  address: string,
  { headers, fields }: { headers?: Record<string, string>; fields?: object } = {},
): Promise<GithubResponse> {
  const { isTest, github } = w.settings;
  // Tests that set no server of their own get a simulation instead of the network.
  const send = isTest && !github.testUrl ? simulatedGithub(w) : fetch;
  try {
    const unlimitedResponse = await send(resolveGithubUrl(w, address), {
      headers: { accept: 'application/json', 'content-type': 'application/json', ...headers },
      signal: anySignal(w.shutdownSignal, AbortSignal.timeout(TIMEOUT_MS)),
      ...(fields && { method: 'POST', body: JSON.stringify(fields) }),
    });
    const response = limitResponse(unlimitedResponse, {
      text: MAX_TEXT_BYTES,
      fail: () => new Error('GitHub has sent too much.'),
    });
    // A body that is not JSON becomes null but keeps its status, so that callers can still tell a
    // refusal from a lost connection.
    return { status: response.status, body: await response.json().catch(() => null) };
  } catch {
    // Also reached after the timeout and when the engine shuts down.
    return { status: 0, body: null };
  }
}
