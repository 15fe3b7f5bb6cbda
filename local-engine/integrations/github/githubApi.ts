import { asFields, isRecord } from '../../base/http/input';
import type { Workspace } from '../../context';
import { GITHUB_API, githubHeaders, readGithubToken, requestGithub } from './requestGithub';

/**
 * Fields of GitHub's responses that a model does not need: links for programs, and fields that
 * repeat others.
 */
const redundantFields = /^(url|node_id|_links|reactions|.*(?<!html)_url|gravatar_id)$/;

/** Removes redundant fields from a GitHub response, which make up most of it. */
export function compactResponse(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(compactResponse);
  if (!isRecord(value)) return value;
  if (typeof value.login === 'string' && 'avatar_url' in value) return value.login;
  const members = Object.entries(value).filter(
    ([name, member]) => !redundantFields.test(name) && member !== null && member !== '',
  );
  return Object.fromEntries(members.map(([name, member]) => [name, compactResponse(member)]));
}

function requireToken(w: Workspace): string {
  const token = readGithubToken(w);
  if (token) return token;
  throw new Error('GitHub is not connected. The user can connect it under “Apps”.');
}

/** Builds the address of an API call. Throws if the path leads away from GitHub. */
export function buildGithubUrl(path: string): string {
  const url = URL.canParse(path, GITHUB_API) ? new URL(path, GITHUB_API) : null;
  if (url?.origin !== GITHUB_API) throw new Error('The path must begin with one slash.');
  return url.href;
}

export async function readGithub(w: Workspace, path: string): Promise<string> {
  const headers = githubHeaders(requireToken(w));
  const { status, body } = await requestGithub(w, buildGithubUrl(path), { headers });
  if (status === 0) throw new Error('GitHub cannot be reached.');
  const { message } = asFields(body);
  if (status >= 400) throw new Error(`GitHub answered ${status}: ${message ?? 'no reason given'}`);
  return JSON.stringify(compactResponse(body));
}

/** Creates the request for a change on GitHub, which the user has to approve. */
export function createGithubChange(
  w: Workspace,
  { what, method, path, body }: { what: string; method: string; path: string; body: unknown },
) {
  requireToken(w);
  const url = buildGithubUrl(path);
  // GraphQL allows any change, including deletions, and the address does not show which one.
  if (new URL(url).pathname.startsWith('/graphql')) throw new Error('Use the REST API.');
  if (!['POST', 'PUT', 'PATCH'].includes(method)) {
    throw new Error('Only POST, PUT and PATCH are possible. The user deletes things at GitHub.');
  }
  const request = { serviceId: 'github', endpointId: what, method, url, params: body };
  return { ...request, riskTier: 'standard' };
}
