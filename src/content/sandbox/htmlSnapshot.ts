import { cardStyle } from '../../engine/sandbox/baseStyle';
import { hasBothThemes } from '../../engine/sandbox/hasBothThemes';
import type { SandboxTheme } from './sandboxTheme';

const removedElements = new Set(
  [
    'base meta link iframe object embed noscript template script',
    'animate animatemotion animatetransform set foreignobject',
  ]
    .join(' ')
    .split(' '),
);

/**
 * Parsing does not run a page's event handlers, but the browser reports each of them as a
 * violation of the client's content security policy. This character in front of their names
 * prevents that. It is a Unicode noncharacter, so pages do not contain it.
 */
const HANDLER_MARK = '\uFDD0';
const markEventHandlers = (html: string): string =>
  html.replaceAll(HANDLER_MARK, '').replace(/(?<=\s)on(?=[a-z]+\s*=)/gi, `${HANDLER_MARK}$&`);
const removeMarks = (text: string): string => text.replaceAll(HANDLER_MARK, '');

const removedAttribute =
  /^(\uFDD0.*|on.*|srcdoc|srcset|action|formaction|ping|target|rel|href|.*:href)$/;

const POLICY =
  "default-src 'none'; script-src 'none'; style-src 'unsafe-inline'; img-src data:; media-src data:; font-src data:; connect-src 'none'; object-src 'none'; base-uri 'none'; form-action 'none'; frame-src 'none'; child-src 'none'; worker-src 'none'; manifest-src 'none'";

/**
 * Scales `canvas` elements to the width of the card. Running apps do without this, because they
 * need exact pixel positions for clicks.
 */
const createStaticStyle = (colorScheme: string): string => `
:root { color-scheme: ${colorScheme}; }
${cardStyle}
@layer tolva { canvas { max-width: 100%; height: auto; } }
`;

export interface HtmlSnapshot {
  /** A complete HTML document that cannot run scripts, access the network or navigate. */
  srcDoc: string;
  /** The HTTPS links of the original page. */
  links: string[];
}

const parse = (html: string): Document =>
  new DOMParser().parseFromString(markEventHandlers(html), 'text/html');

/** Returns the normalized URL if it is a valid HTTPS link, else null. */
export function httpsLinkOrNull(value: unknown): string | null {
  if (typeof value !== 'string' || value.length > 2048 || !URL.canParse(value)) return null;
  const { protocol, href } = new URL(value);
  return protocol === 'https:' ? href : null;
}

/** Matches the `form` element in CSS selectors, but not a grid area with the same name. */
const formSelector = /(?<![\w.#[-])form(?![\w-])(?=[^{};]{0,500}\{)/gi;

/** Replaces forms with `div` elements and adapts the page's styles to them. */
function disableForms(page: Document): void {
  const forms = page.querySelectorAll('form');
  for (const form of forms) {
    const block = page.createElement('div');
    for (const { name, value } of form.attributes) block.setAttribute(name, value);
    block.dataset.formDisabled = 'true';
    block.append(...form.childNodes);
    form.replaceWith(block);
  }
  if (forms.length === 0) return;
  for (const style of page.querySelectorAll('style')) {
    style.textContent = style.textContent.replace(formSelector, 'div:where([data-form-disabled])');
  }
}

function disableFields(page: Document): void {
  for (const field of page.querySelectorAll('button, input, select, textarea'))
    field.setAttribute('disabled', '');
  for (const text of page.querySelectorAll('[contenteditable]'))
    text.setAttribute('contenteditable', 'false');
}

const openingTag = (element: Element): string =>
  (element.cloneNode() as Element).outerHTML.replace(/<\/\w+>$/, '');

/**
 * Creates a static, safe copy of a page. If the page supports both colour schemes, it is shown in
 * the given theme. If the user can start the page, its fields are disabled until then, because the
 * running page would not contain what was entered into the copy.
 */
export function sanitizeHtmlSnapshot(
  html: string,
  theme?: SandboxTheme,
  isRunnable = false,
): HtmlSnapshot {
  const page = parse(html);
  const links = new Set<string>();
  for (const element of page.querySelectorAll('*')) {
    if (removedElements.has(element.localName.toLowerCase())) element.remove();
  }
  for (const element of page.querySelectorAll('*')) {
    for (const { name, value } of [...element.attributes]) {
      const lowerName = name.toLowerCase();
      if (lowerName === 'href' && element.localName === 'a' && links.size < 8) {
        const link = httpsLinkOrNull(removeMarks(value));
        if (link) links.add(link);
      }
      const isExternal = /^(src|poster)$/.test(lowerName) && !/^data:image\//i.test(value);
      if (isExternal || removedAttribute.test(lowerName)) element.removeAttribute(name);
    }
  }
  disableForms(page);
  if (isRunnable) disableFields(page);
  const root = page.documentElement;
  if (theme) root.dataset.theme = theme;
  if (theme && hasBothThemes(html)) root.style.setProperty('color-scheme', theme);
  // Pages that never mention a colour scheme expect a white background.
  const colorScheme = /color-scheme/i.test(html) ? 'light dark' : 'light';
  const srcDoc = [
    '<!doctype html>',
    `${openingTag(root)}<head><meta charset="utf-8">`,
    `<meta http-equiv="Content-Security-Policy" content="${POLICY}">`,
    `<style>${createStaticStyle(colorScheme)}</style>`,
    ...[...page.head.querySelectorAll('style')].map((style) => style.outerHTML),
    `</head>${openingTag(page.body)}${page.body.innerHTML}</body></html>`,
  ].join('\n');
  return { srcDoc: removeMarks(srcDoc), links: [...links] };
}

/** Returns the text of a page, for pages that are too large to be shown. */
export function htmlTextExtract(html: string): string {
  const page = parse(html);
  for (const element of page.querySelectorAll('script, style, noscript')) element.remove();
  return removeMarks(page.body.textContent ?? '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 6000);
}
