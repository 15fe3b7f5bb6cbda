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

interface ReadLink {
  link: PageLink;
  shape: Shape;
  /** The same for all links of its kind. */
  kind: string;
}

/** What the pages of a browser have said of links that change something. */
export class ReadLinks {
  private readonly links = new Map<string, ReadLink>();

  /** Where a site also has a plain link of the same kind, both only lead to things such as articles. */
  async add(links: PageLink[]): Promise<void> {
    const pace = createPacer();
    const plain = new Set<string>();
    for (const link of links) {
      if (link.labels.length === 0 || !URL.canParse(link.address)) continue;
      await pace();
      const shape = readShape(link.address);
      const kind = JSON.stringify(shape);
      if (mayChange(link)) this.links.set(link.address, { link, shape, kind });
      else if (link.isOwn) plain.add(kind);
    }
    const surplus = this.links.size - MAX_LINKS;
    for (const [index, [address, { kind }]] of [...this.links].entries())
      if (plain.has(kind) || index < surplus) this.links.delete(address);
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
