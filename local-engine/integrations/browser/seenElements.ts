import { fieldRoles, type PageNode } from './formatNodes';
import { holdsTexts } from './sameWords';

/** What a bot has read of an element that it can use. */
export interface SeenElement {
  role: string;
  name: string;
  /** The words around it, such as the entry of a list that a button belongs to. */
  around: string;
  /** Whether these words are such an entry. */
  isEntry: boolean;
  isInFrame: boolean;
  /** Whether no other element of its kind has the same name. */
  isAlone: boolean;
  /** Whether another one has the same name and the same words around it. */
  hasTwin?: boolean;
  readAt: number;
}

type Part = PageNode | string;
type Place = Omit<SeenElement, 'role' | 'name' | 'isAlone' | 'readAt'>;

/** The words of an element, without what stands in its fields. */
function readWords(part: Part): string {
  if (typeof part === 'string') return part;
  const { name = '', text = '', role, children = [] } = part;
  const isField = fieldRoles.has(role);
  return [name, isField ? '' : text, ...(isField ? [] : children.map(readWords))].join(' ');
}

const joinSpaces = (text: string): string => text.replace(/\s+/g, ' ').trim();

const entryRoles = new Set([
  'row',
  'listitem',
  'article',
  'option',
  'treeitem',
  'dialog',
  'alertdialog',
]);
const MAX_LENGTH = 500;

/** Lists the elements of a page by their references. */
export function listElements(parts: Part[]): Map<string, SeenElement> {
  const found = new Map<string, SeenElement>();
  const readAt = Date.now();
  const visit = (siblings: Part[], { around, isEntry, isInFrame }: Place): void => {
    const words = siblings.map((one) => joinSpaces(readWords(one)));
    siblings.forEach((part, index) => {
      if (typeof part === 'string') return;
      const { role, ref, name = '', children = [] } = part;
      const own = words[index] ?? '';
      // Outside of a list, the neighbours tell what an element is about.
      const neighbours = [
        words[index - 1]?.slice(-MAX_LENGTH),
        words[index + 1]?.slice(0, MAX_LENGTH),
      ];
      const isAlone = words.every((text, other) => other === index || text === '');
      const place = {
        around: isEntry || isAlone ? around : neighbours.join(' | '),
        isEntry,
        isInFrame: isInFrame || role === 'iframe',
      };
      const entry = { ...place, around: own, isEntry: true };
      if (ref) found.set(ref, { ...place, role, name: name || own, isAlone: true, readAt });
      visit(children, entryRoles.has(role) ? entry : place);
    });
  };
  visit(parts, { around: '', isEntry: false, isInFrame: false });
  const first = new Map<string, SeenElement>();
  for (const one of found.values()) {
    const key = `${one.role} ${one.name}`;
    const other = first.get(key);
    if (other) other.isAlone = one.isAlone = false;
    else first.set(key, one);
    const words = `${key}\n${one.around}`;
    const twin = first.get(words);
    if (twin) twin.hasTwin = one.hasTwin = true;
    else first.set(words, one);
  }
  return found;
}

/** Whether the same stands around two elements, although time may have passed. */
function hasSameWords(one: SeenElement, before: SeenElement): boolean {
  // Their names may change under the mouse.
  const read = ({ around, name, readAt }: SeenElement) => ({
    text: name ? around.replaceAll(name, ' ') : around,
    at: readAt,
  });
  return holdsTexts(read(one), read(before), { isWhole: true });
}

const hasSameName = (one: SeenElement, other: SeenElement): boolean =>
  one.role === other.role && one.name === other.name;

/**
 * Returns the reference that an element has in the page of now. A page that redraws gives it a new
 * one, and another document uses the same ones for other elements. Undefined if the element is
 * another one, or if several are alike.
 */
export function findAgain(
  ref: string,
  { seen, isSameDocument }: { seen: SeenElement | undefined; isSameDocument: boolean },
  elements: Map<string, SeenElement>,
): string | undefined {
  if (!seen) return isSameDocument && elements.has(ref) ? ref : undefined;
  const named = [...elements].filter(([, one]) => hasSameName(one, seen));
  const there = isSameDocument && named.find(([id]) => id === ref)?.[1];
  // Around the only one, numbers may change all the time.
  if (seen.isAlone && named.length === 1) {
    const [[id, now] = ['', seen]] = named;
    const read = ({ around }: SeenElement) => around.replace(/\P{L}+/gu, ' ');
    return !seen.isEntry || read(now) === read(seen) || hasSameWords(now, seen) ? id : undefined;
  }
  // Else what stands around an element tells it from others of its name.
  if (there && hasSameWords(there, seen)) return ref;
  // Once a twin is gone, nobody can tell which one is left.
  if (seen.hasTwin) return undefined;
  const alike = named.filter(([, one]) => one.around === seen.around);
  const words = seen.name ? seen.around.replaceAll(seen.name, ' ') : seen.around;
  return alike.length === 1 && /\p{L}/u.test(words) ? alike[0]?.[0] : undefined;
}
