/**
 * Builds the overlay's DOM nodes without a framework. `createButton` goes through `createElement`,
 * so its label becomes text; only the fixed badge markup is parsed as HTML.
 */
type Child = Node | string | null | undefined | false;

/**
 * Creates an element with these properties and children. Strings are added as text, never as
 * HTML.
 */
export function createElement<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className: string,
  props: Partial<HTMLElementTagNameMap[Tag]> = {},
  ...children: Child[]
): HTMLElementTagNameMap[Tag] {
  // Sets DOM properties, not attributes. A `className` in `props` would override the argument.
  const element = Object.assign(document.createElement(tag), { className }, props);
  // Lets callers write `condition && element`; `append` would show null or false as words.
  element.append(
    ...children.filter((child) => child !== null && child !== undefined && child !== false),
  );
  return element;
}

export const createButton = (
  className: string,
  label: string,
  onclick: () => void,
  isActive = false,
): HTMLButtonElement =>
  createElement(
    'button',
    isActive ? `${className} is-active` : className,
    { type: 'button', onclick },
    label,
  );

const BADGE = `<svg width="16" height="16" viewBox="0 0 32 32" fill="none" aria-hidden="true">
<circle cx="16" cy="16" r="14" fill="#0B0B0D" stroke="#C9A96E" stroke-width="1.5" stroke-opacity=".72"/>
<circle cx="16" cy="16" r="9.5" stroke="#C9A96E" stroke-width="1.15" stroke-opacity=".88" stroke-dasharray="4 2.2"/>
<circle cx="16" cy="16" r="5" fill="#181612" stroke="#D8BB86" stroke-width="1.1"/>
<circle cx="14.6" cy="15" r="1.35" fill="#F6F4EF"/><circle cx="18.1" cy="16.9" r=".9" fill="#C9A96E"/></svg>`;

/**
 * Appending the returned fragment empties it, so each place needs its own call.
 */
export function createBadge(): Node {
  const template = document.createElement('template');
  template.innerHTML = BADGE;
  return template.content;
}
