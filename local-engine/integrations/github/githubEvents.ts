import { scaleTimeout } from '../../base/scaleTimeout';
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
  getTime: (item: Item) => string;
  isMeant?: (item: Item) => boolean;
  format: (item: Item) => string;
}

const MAX_BODY_LENGTH = 4000;
/** The most that GitHub allows for notifications. */
const PAGE_SIZE = 50;
/** Further events follow with the next checks. */
const MAX_EVENTS = 50;
/** For all pages together. */
const MAX_DURATION_MS = scaleTimeout(60_000);

/** GitHub's list of issues also contains pull requests. */
const issues: Omit<Source, 'isMeant'> = {
  path: '/issues?filter=all&state=all&sort=created',
  getTime: ({ created_at = '' }) => created_at,
  format: ({ repository, number, title, user, html_url, body }) =>
    `${repository?.full_name}#${number}: ${title}\nBy ${user?.login}, ${html_url}\n\n${body?.slice(0, MAX_BODY_LENGTH) ?? ''}`,
};

const sources: Record<string, Source> = {
  notification: {
    path: '/notifications?all=true',
    getTime: ({ updated_at = '' }) => updated_at,
    format: ({ repository, subject, reason }) =>
      `${repository?.full_name}: ${subject?.title}\n${subject?.type}, ${reason}, ${subject?.url?.replace(GITHUB_API, '')}`,
  },
  issue: { ...issues, isMeant: ({ pull_request }) => !pull_request },
  pull_request: { ...issues, isMeant: ({ pull_request }) => Boolean(pull_request) },
};

/**
 * The time of the newest item that was handed over, and the ids of all items of that time. The ids
 * are needed, because more items may appear within the same second.
 */
export interface SeenItems {
  until: string;
  ids: Item['id'][];
  /**
   * The page at which the next check begins. It is above 1 while more is new than one check can
   * read.
   */
  page?: number;
}

/** Comes before the time of every item: the first check has found none. */
const NEVER = '0';
/**
 * Earlier versions stored this if the first page had only items of other kinds. What follows on
 * further pages may be old.
 */
const UNKNOWN = '';

class RefusedSignIn extends Error {}

async function readPage(w: Workspace, { path }: Source, page: number): Promise<Item[]> {
  const token = readGithubToken(w);
  if (!token) throw new Error(translate(w, 'GitHub is not connected.'));
  const address = `${GITHUB_API}${path}&per_page=${PAGE_SIZE}&page=${page}`;
  const { status, body } = await requestGithub(w, address, { headers: githubHeaders(token) });
  if (status === 0 || status >= 500) throw new Error(translate(w, 'GitHub cannot be reached.'));
  if (!Array.isArray(body)) {
    const text = translate(w, 'GitHub does not let Tolva read this ({status}).', { status });
    throw status === 401 ? new RefusedSignIn(text) : new Error(text);
  }
  return body as Item[];
}

interface NewItems {
  /** Oldest first. */
  items: Item[];
  /** Whether the items follow the known ones, with none between them. */
  isGapless: boolean;
  lastPage: number;
}

/** Reads down to the known items, because GitHub lists the newest first, or until the time is over. */
async function readNewItems(
  w: Workspace,
  source: Source,
  { until, ids, page: firstPage = 1 }: SeenItems,
): Promise<NewItems> {
  const isNew = (item: Item) => {
    const time = source.getTime(item);
    return time > until || (time === until && !ids.includes(item.id));
  };
  const found = new Map<Item['id'], Item>();
  const endsAt = Date.now() + MAX_DURATION_MS;
  for (let page = firstPage; ; page += 1) {
    const items = await readPage(w, source, page);
    const countBefore = found.size;
    for (const item of items.filter(isNew)) found.set(item.id, item);
    const isLast = items.length < PAGE_SIZE || !items.every(isNew) || found.size === countBefore;
    const isGapless = isLast || until === UNKNOWN;
    if (isGapless || Date.now() > endsAt)
      return { items: [...found.values()].reverse(), isGapless, lastPage: page };
  }
}

/**
 * Returns what is new on GitHub since the last check. The first check returns nothing. After a long
 * pause, several checks read down to the known items, and the next ones hand over what is new from
 * there up.
 */
export async function findNewGithubItems(
  w: Workspace,
  event: string,
  known?: SeenItems,
): Promise<PollResult> {
  const source = sources[event] as Source;
  const { getTime, isMeant = () => true, format } = source;
  try {
    const { items, isGapless, lastPage } = known
      ? await readNewItems(w, source, known)
      : { items: (await readPage(w, source, 1)).reverse(), isGapless: true, lastPage: 1 };
    if (!isGapless) return { events: [], known: { ...known, page: lastPage + 1 }, problem: '' };
    const events = known ? items.filter(isMeant).slice(0, MAX_EVENTS) : [];
    const isComplete = events.length < MAX_EVENTS;
    const done = isComplete ? items : items.slice(0, items.indexOf(events.at(-1) as Item) + 1);
    const until = done.map(getTime).at(-1) ?? known?.until ?? NEVER;
    const ids = done.filter((item) => getTime(item) === until).map(({ id }) => id);
    if (known?.until === until) ids.push(...known.ids);
    const firstPage = known?.page ?? 1;
    // As many pages as this check has read also fit into the next one.
    const page = isComplete ? Math.max(1, 2 * firstPage - lastPage - 1) : firstPage;
    return { events: events.map(format), known: { until, ids, page }, problem: '' };
  } catch (error) {
    const refusedBy = error instanceof RefusedSignIn ? ['GitHub'] : [];
    return { events: [], known, problem: (error as Error).message, refusedBy };
  }
}
