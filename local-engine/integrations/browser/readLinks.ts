import type { ElementHandle, Locator } from 'playwright-core';
import { createPacer } from '../../base/letOthersPass';
import { decodeAddress } from './addressText';
import { evaluateIsolated, type PageScript } from './evaluateIsolated';
import type { Press } from './page/describePress';
import type { PageLink } from './page/links';
import { changesByAddress, isSerious } from './press';
import { PAGE_TIMEOUT_MS } from './readPage';
import { beginsWithDeed } from './sensitiveLabels';
import { getSite } from './site';

const MAX_LINKS = 10_000;

/** A part with more words is a title, as news sites and forums write it into their addresses. */
const MAX_DEED_WORDS = 4;

/** Returns what an address does, whatever it does that to: an id has digits, and "delete" has none. */
function readShape(address: string) {
  const { pathname, searchParams, hash } = new URL(address);
  const simplify = (part: string) =>
    /\d/.test(part) || part.split(/[-_ ]/).length > MAX_DEED_WORDS ? '0' : part;
  const path = `${pathname}${hash}`.split('/').filter(Boolean).map(decodeAddress).map(simplify);
  return {
    path: [getSite(address), ...path].join('/'),
    parts: [...searchParams].map(([name, value]) => `${name}=${simplify(value)}`).sort(),
  };
}

type Shape = ReturnType<typeof readShape>;

/** Whether a link says that it does something, however long it is. Use it only where the user is known. */
export const saysDeed = (labels: string[], link: string): boolean =>
  labels.some(beginsWithDeed) || isSerious({ labels, link, form: null });

/** Whether a link is called "Approve" or "Delete" and nothing else, which is no title of an article or a letter. */
const isCommand = (labels: string[]): boolean =>
  labels.some((label) => !/\s/.test(label.trim()) && beginsWithDeed(label));

/** Whether a link may do more than show a page, wherever it stands. */
const mayChange = ({ address, labels, isScripted }: PageLink): boolean =>
  isScripted || changesByAddress(address) || saysDeed(labels, address);

interface ReadLink {
  link: PageLink;
  shape: Shape;
  /** The same for all links of its kind. */
  kind: string;
}

/**
 * Finds the links of a page that may change something, and the kinds of its plain ones. Where it has both of
 * one kind, both only lead to things such as articles.
 */
async function sortLinks(links: PageLink[]) {
  const pace = createPacer();
  const changing: ReadLink[] = [];
  const plain = new Set<string>();
  const named = new Map<string | undefined, string>();
  for (const { labels, address } of links)
    named.set(labels[0], [undefined, address].includes(named.get(labels[0])) ? address : '');
  for (const link of links) {
    if (link.labels.length === 0 || !URL.canParse(link.address)) continue;
    await pace();
    const shape = readShape(link.address);
    const kind = JSON.stringify(shape);
    if (mayChange(link)) changing.push({ link, shape, kind });
    // Things have names of their own, while "✕" or "Edit" stands beside each of them.
    else if (link.isOwn && named.get(link.labels[0]) && /\p{L}/u.test(link.labels.join()))
      plain.add(kind);
  }
  return { changing, plain };
}

/** Whether a link does something where the user is known, and its page has no plain one of the same kind. */
export async function isDeedLink(
  target: Locator | ElementHandle,
  { labels, link }: Pick<Press, 'labels' | 'link'>,
): Promise<boolean> {
  if (!saysDeed(labels, link) || isCommand(labels)) return isCommand(labels);
  const list = (_: Element, __: null, page: PageScript) => page.listLinks();
  const links = await evaluateIsolated(target, list, null, { timeout: PAGE_TIMEOUT_MS });
  return !(await sortLinks(links)).plain.has(JSON.stringify(readShape(link)));
}

/** What the pages of a browser have said of links that change something. */
export class ReadLinks {
  private readonly links = new Map<string, ReadLink>();

  async add(links: PageLink[]): Promise<void> {
    const { changing, plain } = await sortLinks(links);
    for (const one of changing) this.links.set(one.link.address, one);
    const surplus = this.links.size - MAX_LINKS;
    for (const [index, [address, { kind, link }]] of [...this.links].entries())
      if ((plain.has(kind) && !isCommand(link.labels)) || index < surplus)
        this.links.delete(address);
  }

  /**
   * Finds a link that does what an address would do. Parameters may have been added to it. The name of a link
   * to something else, such as "Delete Tea", would be wrong, so only one that all have in common counts.
   */
  find(address: string): { link: PageLink; name: string | undefined } | undefined {
    const { path, parts } = readShape(address);
    const isSame = ({ shape }: ReadLink) =>
      shape.path === path && shape.parts.every((part) => parts.includes(part));
    const own = this.links.get(address);
    const alike = own ? [own] : [...this.links.values()].filter(isSame);
    const [name, ...others] = new Set(alike.map(({ link }) => link.labels[0]));
    return alike[0] && { link: alike[0].link, name: others.length === 0 ? name : undefined };
  }
}
