import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import type { PollResult } from '../../workspaces/routines/appTriggers';
import { GITHUB_API, githubHeaders, readGithubToken, requestGithub } from './requestGithub';

interface Item {
  id: string | number;
  created_at?: string;
  updated_at?: string;
  reason?: string;
  subject?: { title?: string; type?: string; url?: string };
  repository?: { full_name?: string };
  number?: number;
  title?: string;
  html_url?: string;
  body?: string | null;
  user?: { login?: string };
  pull_request?: object;
}

interface Source {
  path: string;
  getTime: (item: Item) => string | undefined;
  isMeant?: (item: Item) => boolean;
  format: (item: Item) => string;
}

const MAX_BODY_LENGTH = 4000;

/** GitHub's list of issues also contains pull requests. */
const issues: Omit<Source, 'isMeant'> = {
  path: '/issues?filter=all&state=all&sort=created&per_page=50',
  getTime: ({ created_at }) => created_at,
  format: ({ repository, number, title, user, html_url, body }) =>
    `${repository?.full_name}#${number}: ${title}\nBy ${user?.login}, ${html_url}\n\n${body?.slice(0, MAX_BODY_LENGTH) ?? ''}`,
};

const sources: Record<string, Source> = {
  notification: {
    path: '/notifications?all=true&per_page=50',
    getTime: ({ updated_at }) => updated_at,
    format: ({ repository, subject, reason }) =>
      `${repository?.full_name}: ${subject?.title}\n${subject?.type}, ${reason}, ${subject?.url?.replace(GITHUB_API, '')}`,
  },
  issue: { ...issues, isMeant: ({ pull_request }) => !pull_request },
  pull_request: { ...issues, isMeant: ({ pull_request }) => Boolean(pull_request) },
};

/**
 * The time of the newest item that was seen, and the ids of all items of that time. The ids are
 * needed, because more items may appear within the same second.
 */
export interface SeenItems {
  until: string;
  ids: Item['id'][];
}

async function readItems(w: Workspace, { path, isMeant = () => true }: Source) {
  const token = readGithubToken(w);
  if (!token) throw new Error(translate(w, 'GitHub is not connected.'));
  const { status, body } = await requestGithub(w, GITHUB_API + path, {
    headers: githubHeaders(token),
  });
  if (status === 0 || status >= 500) throw new Error(translate(w, 'GitHub cannot be reached.'));
  if (!Array.isArray(body)) {
    throw new Error(translate(w, 'GitHub does not let Tolva read this ({status}).', { status }));
  }
  return (body as Item[]).filter(isMeant);
}

/** Returns what is new on GitHub since the last check. The first check returns nothing. */
export async function findNewGithubItems(
  w: Workspace,
  event: string,
  known?: SeenItems,
): Promise<PollResult> {
  const source = sources[event] as Source;
  const getTime = (item: Item) => source.getTime(item) ?? '';
  let items: Item[];
  try {
    items = await readItems(w, source);
  } catch (error) {
    return { events: [], known, problem: (error as Error).message };
  }
  const until = [known?.until ?? '', ...items.map(getTime)].sort().at(-1) as string;
  const ids = items.filter((item) => getTime(item) === until).map(({ id }) => id);
  const isNew = (item: Item) =>
    known !== undefined &&
    (getTime(item) > known.until ||
      (getTime(item) === known.until && !known.ids.includes(item.id)));
  return {
    events: items.filter(isNew).reverse().map(source.format),
    known: { until, ids },
    problem: '',
  };
}
