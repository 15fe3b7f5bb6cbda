import { ApiError } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import { githubHeaders, readGithubToken, resolveGithubUrl } from '../github/requestGithub';
import type { Mutation } from './mutations';

/**
 * The address and the authorization headers for an approved request. They are read when the
 * request is sent, so that no key is stored with it.
 */
export interface ServiceAccess {
  url: string;
  headers: Record<string, string>;
}

export function findServiceAccess(
  w: Workspace,
  { serviceId, url, playedAt }: Mutation,
): ServiceAccess {
  if (playedAt && w.settings.isTest) return { url: playedAt, headers: {} };
  const token = serviceId === 'github' && readGithubToken(w);
  if (token) return { url: resolveGithubUrl(w, url), headers: githubHeaders(token) };
  throw new ApiError(403, 'connector_not_registered', 'This service is no longer connected.');
}
