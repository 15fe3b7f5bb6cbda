import type { PageNode } from './formatPage';

/** What a bot has read of an element that it can use. */
export interface SeenElement {
  role: string;
  name: string;
  /** The words around it, such as the entry of a list that a button belongs to. */
  around: string;
  /** Whether these words are such an entry. */
  isEntry: boolean;
  isInFrame: boolean;
}

type Part = PageNode | string;
type Place = Omit<SeenElement, 'role' | 'name'>;

/** What changes by itself while somebody reads the page, such as "3 minutes ago". */
const changingParts = new RegExp(
  [
    '\\d{1,3}:\\d\\d:\\d\\d',
    '\\d{1,4} ?(?:[smh]|secs?|seconds?|Sek(?:\\.|unden?)?|сек\\.?|секунд\\p{L}?)(?!\\p{L})',
    '\\d{1,4} \\p{L}{1,20} (?:ago|назад)',
    '(?:vor|hace|il y a) \\d{1,4} \\p{L}{1,20}',
    '\\d[\\d.,]{0,12} ?[KMк]? (?:views|likes|watching|viewing|online|просмотр\\p{L}{0,4})',
  ].join('|'),
  'giu',
);

/** The words of an element, without what stands in its fields. */
function readWords(part: Part): string {
  if (typeof part === 'string') return part;
  const { name = '', text = '', role, children = [] } = part;
  const isField = /^(?:textbox|searchbox|combobox|spinbutton|slider)$/.test(role);
  return [name, isField ? '' : text, ...(isField ? [] : children.map(readWords))].join(' ');
}

const normalize = (text: string): string =>
  text.replace(changingParts, '').replace(/\s+/g, ' ').trim();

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
  const visit = (siblings: Part[], { around, isEntry, isInFrame }: Place): void => {
    const words = siblings.map((one) => normalize(readWords(one)));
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
        around: isEntry || isAlone ? around : neighbours.join(' … '),
        isEntry,
        isInFrame: isInFrame || role === 'iframe',
      };
      const entry = { ...place, around: own, isEntry: true };
      if (ref) found.set(ref, { ...place, role, name: name || own });
      visit(children, entryRoles.has(role) ? entry : place);
    });
  };
  visit(parts, { around: '', isEntry: false, isInFrame: false });
  return found;
}

const hasSameName = (one: SeenElement, other: SeenElement): boolean =>
  one.role === other.role && one.name === other.name;

const withoutTimes = (text: string): string => text.replace(/\d{1,2}:\d\d/g, '');

/**
 * Returns the reference that an element has in the page of now. A page that redraws gives it a new
 * one. Undefined if the element is another one, or if several are alike.
 */
export function findAgain(
  ref: string,
  seen: SeenElement | undefined,
  elements: Map<string, SeenElement>,
): string | undefined {
  if (!seen) return elements.has(ref) ? ref : undefined;
  const named = [...elements].filter(([, one]) => hasSameName(one, seen));
  // Beside the only button of its name, a time is a clock. Elsewhere it may be an appointment.
  const read = named.length === 1 && !seen.isEntry ? withoutTimes : String;
  const alike = named.filter(([, one]) => read(one.around) === read(seen.around));
  const isThere = alike.some(([id]) => id === ref);
  if (isThere) return ref;
  return alike.length === 1 ? alike[0]?.[0] : undefined;
}
