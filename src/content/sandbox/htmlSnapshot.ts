import { cardStyle } from '../../engine/sandbox/baseStyle';
import { hasBothThemes } from '../../engine/sandbox/hasBothThemes';
import type { SandboxTheme } from './theme';

const removedElements = new Set(
  [
    'base meta link iframe object embed noscript template script',
    'animate animatemotion animatetransform set foreignobject',
  ]
    .join(' ')
    .split(' '),
);

/**
 * A parsed page never runs, yet the browser reports each of its event handlers as a breach of the
 * client's own policy. With this character in front, which no page needs, they are none.
 */
const MARK = '\uFDD0';
const markHandlers = (html: string): string =>
  html.replaceAll(MARK, '').replace(/(?<=\s)on(?=[a-z]+\s*=)/gi, `${MARK}$&`);
const unmark = (text: string): string => text.replaceAll(MARK, '');

const removedAttribute =
  /^(\uFDD0.*|on.*|srcdoc|srcset|action|formaction|ping|target|rel|href|.*:href)$/;

const POLICY =
  "default-src 'none'; script-src 'none'; style-src 'unsafe-inline'; img-src data:; media-src data:; font-src data:; connect-src 'none'; object-src 'none'; base-uri 'none'; form-action 'none'; frame-src 'none'; child-src 'none'; worker-src 'none'; manifest-src 'none'";

/** Apps count presses in the pixels of their drawings, so only a still one is made to fit. */
const stillStyle = (colorScheme: string): string => `
:root { color-scheme: ${colorScheme}; }
${cardStyle}
@layer tolva { canvas { max-width: 100%; height: auto; } }
`;

export interface HtmlSnapshot {
  /** A complete document without scripts, network and navigation. */
  srcDoc: string;
  /** HTTPS addresses that the page linked to. */
  links: string[];
}

const parse = (html: string): Document =>
  new DOMParser().parseFromString(markHandlers(html), 'text/html');

/** The normalised address when it may be offered to the user. */
export function httpsLinkOrNull(value: unknown): string | null {
  if (typeof value !== 'string' || value.length > 2048 || !URL.canParse(value)) return null;
  const { protocol, href } = new URL(value);
  return protocol === 'https:' ? href : null;
}

/** The element in a selector: an area of a grid may have the same name. */
const formSelector = /(?<![\w.#[-])form(?![\w-])(?=[^{};]{0,500}\{)/gi;

/** Forms become plain blocks, which look as their page says of forms. */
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

const openingTag = (element: Element): string =>
  (element.cloneNode() as Element).outerHTML.replace(/<\/\w+>$/, '');

/** A still copy of a page that a bot wrote. One that knows both themes comes in the given one. */
export function sanitizeHtmlSnapshot(html: string, theme?: SandboxTheme): HtmlSnapshot {
  const page = parse(html);
  const links = new Set<string>();
  for (const element of page.querySelectorAll('*')) {
    if (removedElements.has(element.localName.toLowerCase())) element.remove();
  }
  for (const element of page.querySelectorAll('*')) {
    for (const { name, value } of [...element.attributes]) {
      const lowerName = name.toLowerCase();
      if (lowerName === 'href' && element.localName === 'a' && links.size < 8) {
        const link = httpsLinkOrNull(unmark(value));
        if (link) links.add(link);
      }
      const isOutside = /^(src|poster)$/.test(lowerName) && !/^data:image\//i.test(value);
      if (isOutside || removedAttribute.test(lowerName)) element.removeAttribute(name);
    }
  }
  disableForms(page);
  const root = page.documentElement;
  if (theme) root.dataset.theme = theme;
  if (theme && hasBothThemes(html)) root.style.setProperty('color-scheme', theme);
  // A page that knows no dark colours expects white paper, and gets it when it runs, too.
  const colorScheme = /color-scheme/i.test(html) ? 'light dark' : 'light';
  const srcDoc = [
    '<!doctype html>',
    `${openingTag(root)}<head><meta charset="utf-8">`,
    `<meta http-equiv="Content-Security-Policy" content="${POLICY}">`,
    `<style>${stillStyle(colorScheme)}</style>`,
    ...[...page.head.querySelectorAll('style')].map((style) => style.outerHTML),
    `</head>${openingTag(page.body)}${page.body.innerHTML}</body></html>`,
  ].join('\n');
  return { srcDoc: unmark(srcDoc), links: [...links] };
}

/** The words of a page, for readers who cannot be shown the page itself. */
export function htmlTextExtract(html: string): string {
  const page = parse(html);
  for (const element of page.querySelectorAll('script, style, noscript')) element.remove();
  return unmark(page.body.textContent ?? '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 6000);
}
