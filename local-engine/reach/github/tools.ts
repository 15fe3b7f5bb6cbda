import { asFields, isRecord } from '../../base/http/input';
import type { Workspace } from '../../context';
import { askGithub, GITHUB_API, githubHeaders, readToken } from './askGithub';

/** Addresses for programs, and what repeats what stands beside it. */
const noise = /^(url|node_id|_links|reactions|.*(?<!html)_url|gravatar_id)$/;

/** An answer of GitHub without the nine tenths of it that tell a reader nothing. */
export function withoutNoise(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutNoise);
  if (!isRecord(value)) return value;
  if (typeof value.login === 'string' && 'avatar_url' in value) return value.login;
  const told = Object.entries(value).filter(
    ([name, member]) => !noise.test(name) && member !== null && member !== '',
  );
  return Object.fromEntries(told.map(([name, member]) => [name, withoutNoise(member)]));
}

function needToken(w: Workspace): string {
  const token = readToken(w);
  if (token) return token;
  throw new Error('GitHub is not connected. The user can connect it under “Apps”.');
}

/** The address of a call; it never leads away from GitHub. */
export function githubAddress(path: string): string {
  const url = URL.canParse(path, GITHUB_API) ? new URL(path, GITHUB_API) : null;
  if (url?.origin !== GITHUB_API) throw new Error('The path must begin with one slash.');
  return url.href;
}

export async function readGithub(w: Workspace, path: string): Promise<string> {
  const headers = githubHeaders(needToken(w));
  const { status, body } = await askGithub(w, githubAddress(path), { headers });
  if (status === 0) throw new Error('GitHub cannot be reached.');
  const { message } = asFields(body);
  if (status >= 400) throw new Error(`GitHub answered ${status}: ${message ?? 'no reason given'}`);
  return JSON.stringify(withoutNoise(body));
}

/** What the user is asked to confirm when a bot wants to change something at GitHub. */
export function changeAtGithub(
  w: Workspace,
  { what, method, path, body }: { what: string; method: string; path: string; body: unknown },
) {
  needToken(w);
  const url = githubAddress(path);
  // Through this one call anything can be deleted, and nobody sees it in the address.
  if (new URL(url).pathname.startsWith('/graphql')) throw new Error('Use the REST API.');
  if (!['POST', 'PUT', 'PATCH'].includes(method)) {
    throw new Error('Only POST, PUT and PATCH are possible. The user deletes things at GitHub.');
  }
  const request = { serviceId: 'github', endpointId: what, method, url, params: body };
  return { ...request, riskTier: 'standard' };
}
