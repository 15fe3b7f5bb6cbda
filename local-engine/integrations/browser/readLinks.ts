import { createPacer } from '../../base/letOthersPass';
import type { PageLink } from './page/links';
import { changesByAddress, isSerious } from './press';
import { getSite } from './site';

const MAX_LINKS = 10_000;

/** Returns what an address does, whatever it does that to: an id has digits, and "delete" has none. */
function readShape(address: string) {
  const { pathname, searchParams, hash } = new URL(address);
  const simplify = (part: string) => (/\d/.test(part) ? '0' : part);
  const path = `${pathname}${hash}`.split('/').filter(Boolean).map(simplify);
  return {
    path: [getSite(address), ...path].join('/'),
    parts: [...searchParams].map(([name, value]) => `${name}=${simplify(value)}`).sort(),
  };
}

type Shape = ReturnType<typeof readShape>;

/** Whether a link may do more than show a page, wherever it stands. */
const mayChange = ({ address, labels, isScripted }: PageLink): boolean =>
  isScripted || changesByAddress(address) || isSerious({ labels, link: address, form: null }, true);

/** What the pages of a browser have said of links that change something. */
export class ReadLinks {
  private readonly links = new Map<string, { link: PageLink; shape: Shape }>();

  /** Where a site also has a plain link of the same kind, both only lead to things such as articles. */
  async add(links: PageLink[]): Promise<void> {
    const pace = createPacer();
    const plain: string[] = [];
    for (const link of links) {
      if (link.labels.length === 0 || !URL.canParse(link.address)) continue;
      await pace();
      const shape = readShape(link.address);
      const key = JSON.stringify(shape);
      if (mayChange(link)) this.links.set(key, { link, shape });
      else if (link.isOwn) plain.push(key);
    }
    for (const key of [...plain, ...[...this.links.keys()].slice(0, -MAX_LINKS)])
      this.links.delete(key);
  }

  /** Finds a link that does what an address would do. Parameters may have been added to it. */
  find(address: string): PageLink | undefined {
    const { path, parts } = readShape(address);
    const isSame = ({ shape }: { shape: Shape }) =>
      shape.path === path && shape.parts.every((part) => parts.includes(part));
    return [...this.links.values()].find(isSame)?.link;
  }
}
