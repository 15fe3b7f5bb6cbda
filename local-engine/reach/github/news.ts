/*
 * Looks at one kind of GitHub event and tells what has come since the last look. `lookAtGithub`
 * picks the source by the event's name, `readItems` fetches a single page and filters it, and the
 * source turns each new item into text. Nothing is remembered here: the caller must hand the
 * returned `known` back at the next look.
 */
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import type { Look } from '../../homes/routines/appTriggers';
import { askGithub, GITHUB_API, githubHeaders, readToken } from './askGithub';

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
  timeOf: (item: Item) => string | undefined;
  isMeant?: (item: Item) => boolean;
  tell: (item: Item) => string;
}

const LONGEST_BODY = 4000;

/** GitHub lists pull requests among the issues. */
const issues: Omit<Source, 'isMeant'> = {
  path: '/issues?filter=all&state=all&sort=created&per_page=50',
  // The list is sorted by this same time, so its one page holds the items that are latest by this
  // measure.
  timeOf: ({ created_at }) => created_at,
  tell: ({ repository, number, title, user, html_url, body }) =>
    `${repository?.full_name}#${number}: ${title}\nBy ${user?.login}, ${html_url}\n\n${body?.slice(0, LONGEST_BODY) ?? ''}`,
};

const sources: Record<string, Source> = {
  notification: {
    path: '/notifications?all=true&per_page=50',
    // A thread that is updated again keeps its id but bears a later time, so it is told once more.
    timeOf: ({ updated_at }) => updated_at,
    tell: ({ repository, subject, reason }) =>
      `${repository?.full_name}: ${subject?.title}\n${subject?.type}, ${reason}, ${subject?.url?.replace(GITHUB_API, '')}`,
  },
  issue: { ...issues, isMeant: ({ pull_request }) => !pull_request },
  pull_request: { ...issues, isMeant: ({ pull_request }) => Boolean(pull_request) },
};

/** The latest time that was seen, and what bears it: more may come within the same second. */
export interface KnownNews {
  until: string;
  ids: Item['id'][];
}

async function readItems(w: Workspace, { path, isMeant = () => true }: Source) {
  const token = readToken(w);
  if (!token) throw new Error(phrase(w, 'GitHub is not connected.'));
  const { status, body } = await askGithub(w, GITHUB_API + path, { headers: githubHeaders(token) });
  // These messages end up as `problem` in `lookAtGithub`. Any other answer that is no list, such
  // as the error object of a 401, is told with its status.
  if (status === 0 || status >= 500) throw new Error(phrase(w, 'GitHub cannot be reached.'));
  if (!Array.isArray(body)) {
    throw new Error(phrase(w, 'GitHub does not let Tolva read this ({status}).', { status }));
  }
  return (body as Item[]).filter(isMeant);
}

/** What is new at GitHub since the last look; at the first one, nothing. */
export async function lookAtGithub(w: Workspace, event: string, known?: KnownNews): Promise<Look> {
  const source = sources[event] as Source;
  const timeOf = (item: Item) => source.timeOf(item) ?? '';
  let items: Item[];
  try {
    items = await readItems(w, source);
  } catch (error) {
    // `known` goes back unchanged, so the next look that succeeds continues from the same point.
    return { happened: [], known, problem: (error as Error).message };
  }
  // GitHub's times are ISO strings in UTC, so sorting them as text sorts them by time. The old
  // `until` takes part, so the mark cannot move backwards and the list is never empty.
  const until = [known?.until ?? '', ...items.map(timeOf)].sort().at(-1) as string;
  const ids = items.filter((item) => timeOf(item) === until).map(({ id }) => id);
  // If `known` ends at 10:00:05 with ids [7], then item 8 of 10:00:05 is new, item 7 is not, and
  // anything from 10:00:06 on is.
  const isNew = (item: Item) =>
    known !== undefined &&
    (timeOf(item) > known.until || (timeOf(item) === known.until && !known.ids.includes(item.id)));
  // GitHub lists the newest issues first; turned round, the oldest is told first.
  return {
    happened: items.filter(isNew).reverse().map(source.tell),
    known: { until, ids },
    problem: '',
  };
}
