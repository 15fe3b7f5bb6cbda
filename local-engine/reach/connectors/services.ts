import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { githubHeaders, placeOf, readToken } from '../github/askGithub';
import type { Mutation } from './mutations';

/** How a confirmed request gets in. Read when it leaves, so that no key lies beside the request. */
export interface ServiceAccess {
  url: string;
  headers: Record<string, string>;
}

export function accessTo(w: Workspace, { serviceId, url, playedAt }: Mutation): ServiceAccess {
  if (playedAt && w.settings.isTest) return { url: playedAt, headers: {} };
  const token = serviceId === 'github' && readToken(w);
  if (token) return { url: placeOf(w, url), headers: githubHeaders(token) };
  throw new Refusal(403, 'connector_not_registered', 'This service is not connected any more.');
}
