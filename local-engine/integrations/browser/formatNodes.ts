/** A node of the page's accessibility tree. */
export interface PageNode {
  role: string;
  name?: string;
  text?: string;
  /** The short id by which a bot names the element when it clicks or fills it. */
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

/**
 * A role in this set makes a control only together with a `ref`. Nodes of other roles become
 * controls through a pointer cursor, and `formatControl` then writes `press` instead of their
 * role.
 */
const controlRoles = new Set(
  `button checkbox combobox link listbox menuitem menuitemcheckbox menuitemradio option radio searchbox
    slider spinbutton switch tab textbox treeitem`.split(/\s+/),
);
export const fieldRoles = new Set(['combobox', 'searchbox', 'slider', 'spinbutton', 'textbox']);
const labelledRoles = new Set(['alert', 'alertdialog', 'dialog', 'iframe', 'status']);
const inlineRoles = new Set(['code', 'emphasis', 'img', 'strong']);
/**
 * States are written in this order and by truthiness alone: `checked: 'mixed'` reads ` checked`,
 * just like `true`, while `false` leaves no trace.
 */
const stateNames = ['checked', 'disabled', 'expanded', 'invalid', 'pressed', 'selected'] as const;
const MAX_OPTIONS = 60;

const getChildren = (part: Part): Part[] => (typeof part === 'string' ? [] : (part.children ?? []));

const isControl = (part: Part): boolean =>
  typeof part !== 'string' &&
  part.ref !== undefined &&
  (controlRoles.has(part.role) || part.cursor === 'pointer');

/**
 * Looks through the whole subtree, the part itself included, so that `formatPart` can tell which
 * branches it must not drop.
 */
const hasControl = (part: Part): boolean => isControl(part) || getChildren(part).some(hasControl);

const isInline = (part: Part): boolean =>
  typeof part === 'string' || isControl(part) || inlineRoles.has(part.role);

/**
 * The name wins over the text, and the text over the children. Because of `??`, an empty name also
 * ends the search.
 */
const getText = (part: Part): string =>
  typeof part === 'string'
    ? part
    : (part.name ?? part.text ?? getChildren(part).map(getText).join(' '));

function formatControl(node: PageNode): string {
  const { role, ref, placeholder } = node;
  const options = getChildren(node).filter(
    (part): part is PageNode => typeof part !== 'string' && part.role === 'option',
  );
  const isField = fieldRoles.has(role);
  // For a field, `getText` could fall back to what is filled in, which would then stand as both
  // name and value. A nameless textbox with the text "Bonn" gives `[e5 textbox = Bonn]`.
  const name = isField ? (node.name ?? '') : getText(node);
  const selectedOption = options.find(({ selected }) => selected);
  // An editor holds paragraphs, and only other fields a text of their own.
  const content = node.text ?? (options.length > 0 ? '' : getChildren(node).map(getText).join(' '));
  // A selected option counts for every role, other content only for fields. A button's text is
  // already its name.
  const value = selectedOption ? getText(selectedOption) : isField && content;
  const shown = options.slice(0, MAX_OPTIONS).map(getText);
  // With 75 options, 60 are listed, followed by "and 15 more".
  const more = options.length - shown.length;
  return [
    `[${ref} ${controlRoles.has(role) ? role : 'press'}`,
    name && ` "${name}"`,
    placeholder && placeholder !== name && ` (${placeholder})`,
    ...stateNames.map((state) => node[state] && ` ${state}`),
    value && ` = ${value}`,
    shown.length > 0 && `; options: ${shown.join(' | ')}${more > 0 ? ` and ${more} more` : ''}`,
    ']',
  ]
    .filter(Boolean)
    .join('');
}

function formatPart(part: Part): string {
  if (typeof part === 'string') return part;
  const { role, name, text } = part;
  const children = getChildren(part);
  if (isControl(part)) {
    // A clickable card may contain buttons, which are listed below it.
    return [formatControl(part), ...children.filter(hasControl).map(formatPart)].join('\n');
  }
  // The places of a hall can be drawn, for example.
  if (role === 'img' && !children.some(hasControl)) return name ? `(picture: ${name})` : '';
  // Empty parts go first, or they would leave stray separators in rows and blank lines elsewhere.
  const written = children.map(formatPart).filter(Boolean);
  if (role === 'row') return written.join(' | ');
  // A single block among the children puts each of them on its own line. The node's own text or
  // name is used only if the children gave nothing.
  const body = written.join(children.every(isInline) ? ' ' : '\n') || text || name;
  if (!body) return '';
  // The line break in front sets the heading apart. `formatNodes` later shortens runs of three or
  // more breaks to two.
  if (role === 'heading') return `\n${'#'.repeat(part.level ?? 2)} ${body}`;
  if (role === 'listitem') return `- ${body}`;
  return labelledRoles.has(role) ? `(${role}${name ? ` "${name}"` : ''})\n${body}` : body;
}

/** Formats a page as text. Usable elements are in brackets, with their reference first. */
export const formatNodes = (parts: Part[]): string =>
  parts
    .map(formatPart)
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
