/** What all functions of this folder need. Pages can hide properties, so some are read with care. */

/** They only keep a part of a line from left to right, such as "(Ctrl-Enter)". */
const leftToRightMarks = /[\u200E\u202A\u202C\u2066\u2069]/g;

/** Returns the text on one line, as a person reads it. */
export const normalizeSpaces = (text: string | null | undefined): string =>
  (text ?? '').replace(leftToRightMarks, '').trim().replace(/\s+/g, ' ');

/** Returns the text as a person sees it. */
export const getRawText = (one: Element | null): string =>
  // biome-ignore lint/performance/useDomNodeTextContent: `textContent` would include hidden text, which could misrepresent a button
  (one as HTMLElement | null)?.innerText ?? '';

export const getText = (one: Element | null): string => normalizeSpaces(getRawText(one));

/** `form.elements`, for example, would be the field with the name "elements" if the form has one. */
export const getProperty = <Name extends keyof HTMLFormElement>(
  one: Element,
  name: Name,
): HTMLFormElement[Name] => Reflect.get(HTMLFormElement.prototype, name, one);

/** What was found in the document of a frame lies in that frame. */
const getFrame = ({ ownerDocument: { defaultView } }: Element): Element | null =>
  defaultView === window ? null : (defaultView?.frameElement ?? null);

export const getParent = (one: Element): Element | null =>
  getProperty(one, 'parentElement') ??
  (Node.prototype.getRootNode.call(one) as ShadowRoot).host ??
  getFrame(one);

/** Returns all elements around one, the nearest first. */
export function listBoxes(one: Element): Element[] {
  const parent = getParent(one);
  return parent ? [parent, ...listBoxes(parent)] : [];
}

export const isInside = (one: Element | null, box: Element): boolean =>
  one !== null && (one === box || isInside(getParent(one), box));

const getRoot = (one: Node): Node => Node.prototype.getRootNode.call(one);

/** Returns a node and the elements that hold it in their shadow roots, the nearest first. */
function listHosts(one: Node): Node[] {
  const { host } = getRoot(one) as ShadowRoot;
  return host ? [one, ...listHosts(host)] : [one];
}

/** Whether a node ends before another one begins, also if they lie in different shadow roots. */
export function isBefore(one: Node, other: Node): boolean {
  const others = listHosts(other);
  for (const host of listHosts(one)) {
    const next = others.find((each) => getRoot(each) === getRoot(host));
    if (!next) continue;
    const position = host.compareDocumentPosition(next);
    // What an element shows in its shadow root stands before what others have put into it.
    return host === one
      ? position === Node.DOCUMENT_POSITION_FOLLOWING
      : (position & Node.DOCUMENT_POSITION_FOLLOWING) > 0;
  }
  return false;
}

/** Finds elements also in shadow roots. */
export const listAll = (selector: string, root: Document | ShadowRoot = document): Element[] =>
  [...root.querySelectorAll('*')].flatMap((one) => [
    ...(one.matches(selector) ? [one] : []),
    ...(one.shadowRoot ? listAll(selector, one.shadowRoot) : []),
  ]);

/** Returns the texts that stand elsewhere in the page and name an element. */
export function listLabelledBy(one: Element): string[] {
  const ids = (one.getAttribute('aria-labelledby') ?? '').split(/\s+/).filter(Boolean);
  // The page may have drawn the element again, which leaves it without a document.
  const root = one.getRootNode() as Partial<Document>;
  return ids.map((id) => getText(root.getElementById?.(id) ?? null));
}
