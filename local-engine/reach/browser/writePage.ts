/** A part of a page as the browser describes it to people who cannot see it. */
export interface PageNode {
  role: string;
  name?: string;
  text?: string;
  /** By which a bot names what it wants to use. */
  ref?: string;
  children?: (PageNode | string)[];
  cursor?: string;
  level?: number;
  placeholder?: string;
  checked?: boolean | 'mixed';
  disabled?: boolean;
  expanded?: boolean;
  invalid?: boolean | string;
  pressed?: boolean | 'mixed';
  selected?: boolean;
}

type Part = PageNode | string;

const controls = new Set(
  `button checkbox combobox link listbox menuitem menuitemcheckbox menuitemradio radio searchbox
    slider spinbutton switch tab textbox treeitem`.split(/\s+/),
);
const fields = new Set(['combobox', 'searchbox', 'slider', 'spinbutton', 'textbox']);
const announced = new Set(['alert', 'alertdialog', 'dialog', 'iframe', 'status']);
const inLine = new Set(['code', 'emphasis', 'img', 'strong']);
const states = ['checked', 'disabled', 'expanded', 'invalid', 'pressed', 'selected'] as const;
const MOST_OPTIONS = 40;

const childrenOf = (part: Part): Part[] => (typeof part === 'string' ? [] : (part.children ?? []));

/**
 * Without a reference a bot could not name the element, so it is then written as plain text. A
 * pointer cursor makes an element of another role count as a control too.
 */
const isControl = (part: Part): boolean =>
  typeof part !== 'string' &&
  part.ref !== undefined &&
  (controls.has(part.role) || part.cursor === 'pointer');

const hasControl = (part: Part): boolean => isControl(part) || childrenOf(part).some(hasControl);

const isInLine = (part: Part): boolean =>
  typeof part === 'string' || isControl(part) || inLine.has(part.role);

/**
 * The first of name, own text and children's text that is present wins, so a named element does
 * not repeat its content.
 */
const textIn = (part: Part): string =>
  typeof part === 'string'
    ? part
    : (part.name ?? part.text ?? childrenOf(part).map(textIn).join(' '));

/**
 * A textbox with ref e5, name "City" and text "Rome" becomes `[e5 textbox "City" = Rome]`. An
 * element that is a control only by its cursor is called `press`.
 */
function writeControl(node: PageNode): string {
  const { role, ref, placeholder } = node;
  const options = childrenOf(node).filter(
    (part): part is PageNode => typeof part !== 'string' && part.role === 'option',
  );
  const isField = fields.has(role);
  // What stands in a field is its value, not its name, so a field without a name stays unnamed
  // here and its text follows after the equals sign.
  const name = isField ? (node.name ?? '') : textIn(node);
  const chosen = options.find(({ selected }) => selected);
  const value = chosen ? textIn(chosen) : isField && node.text;
  return [
    `[${ref} ${controls.has(role) ? role : 'press'}`,
    name && ` "${name}"`,
    placeholder && placeholder !== name && ` (${placeholder})`,
    ...states.map((state) => node[state] && ` ${state}`),
    value && ` = ${value}`,
    options.length > 0 && `; options: ${options.slice(0, MOST_OPTIONS).map(textIn).join(' | ')}`,
    ']',
  ]
    .filter(Boolean)
    .join('');
}

function write(part: Part): string {
  if (typeof part === 'string') return part;
  const { role, name, text } = part;
  const children = childrenOf(part);
  if (isControl(part)) {
    // A card that can be pressed as a whole may hold buttons of its own.
    return [writeControl(part), ...children.filter(hasControl).map(write)].join('\n');
  }
  // A picture without a name becomes an empty string, which the parent filters out.
  if (role === 'img') return name ? `(picture: ${name})` : '';
  const written = children.map(write).filter(Boolean);
  if (role === 'row') return written.join(' | ');
  // Children share a line only if all of them are text, controls or inline roles; a single block
  // among them puts each on its own line. The element's own text or name steps in when the
  // children wrote nothing.
  const body = written.join(children.every(isInLine) ? ' ' : '\n') || text || name;
  if (!body) return '';
  // The leading line break sets the heading apart; `writePage` later shortens runs of three or
  // more breaks to two.
  if (role === 'heading') return `\n${'#'.repeat(part.level ?? 2)} ${body}`;
  if (role === 'listitem') return `- ${body}`;
  return announced.has(role) ? `(${role}${name ? ` "${name}"` : ''})\n${body}` : body;
}

/** A page as text. What can be used in it stands in brackets, its reference first. */
export const writePage = (parts: Part[]): string =>
  parts
    .map(write)
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
