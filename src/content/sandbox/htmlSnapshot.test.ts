// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { htmlTextExtract, sanitizeHtmlSnapshot } from './htmlSnapshot';

const read = (html: string) => new DOMParser().parseFromString(html, 'text/html');
/**
 * Cuts up to a `<body>` tag without attributes and from `</body>` on. If the body had attributes,
 * the head would stay in the result, so such a page has to go through `read`.
 */
const bodyOf = (html: string) =>
  sanitizeHtmlSnapshot(html).srcDoc.replace(/^[\s\S]*<body>|<\/body>[\s\S]*$/g, '');

test.each([
  ['<script>a()</script><p onclick="a()" style="color:red">x</p>', '<p style="color:red">x</p>'],
  [
    '<img src="https://a.b/c.png" srcset="x 2x"><img src="data:image/png;base64,A">',
    '<img><img src="data:image/png;base64,A">',
  ],
  [
    '<form action="/x"><input name="a"><button formaction="/y">b</button></form>',
    '<div data-form-disabled="true"><input name="a"><button>b</button></div>',
  ],
  [
    '<svg><a xlink:href="https://a.b/"><foreignObject><p>x</p></foreignObject><animate></animate></a></svg>',
    '<svg><a></a></svg>',
  ],
  [
    '<template><p>x</p></template><iframe srcdoc="x"></iframe><base href="//a"><meta http-equiv="refresh">',
    '',
  ],
  [
    '<p title="go online = yes" o\uFDD0nclick=a() \uFDD0onclick=a() ONCLICK = "a()">&lt;b onclick="x"&gt;</p>',
    '<p title="go online = yes">&lt;b onclick="x"&gt;</p>',
  ],
  ['<a href="javascript:a()" target="_top" ping="//a">x</a>', '<a>x</a>'],
])('removes unsafe content from %s', (html, expected) => {
  expect(bodyOf(html)).toBe(expected);
});

test('disables the fields of a page that can be started, but not its other controls', () => {
  const html =
    '<details><summary>x</summary></details><input><select></select><button>b</button><p contenteditable>y</p>';
  // Without the third argument the fields stay usable; serializing only writes the empty attribute
  // value out.
  expect(bodyOf(html)).toBe(html.replace('contenteditable', 'contenteditable=""'));
  const page = read(sanitizeHtmlSnapshot(html, undefined, true).srcDoc);
  const names = (selector: string) =>
    [...page.querySelectorAll(selector)].map(({ localName }) => localName);
  expect(names(':disabled')).toEqual(['input', 'select', 'button']);
  expect(names('[contenteditable="false"]')).toEqual(['p']);
});

test('keeps inline styles of the head and adds a policy that blocks all loading', () => {
  const { srcDoc } = sanitizeHtmlSnapshot(
    '<head><style>p { color: red }</style><link rel="stylesheet" href="https://a.b/c.css"></head><p>x',
  );
  expect(srcDoc).toContain('<style>p { color: red }</style>');
  expect(srcDoc).not.toContain('a.b');
  // A policy in a `meta` element does not cover what stands before it, so it has to precede the
  // first style.
  expect(srcDoc.indexOf("default-src 'none'")).toBeLessThan(srcDoc.indexOf('<style>'));
});

// The semicolon belongs to the expected value, since `light` alone would also match `light dark`.
// The second page names the schemes in reverse, yet the result has a fixed order.
test.each([
  ['<p style="color: #333">x</p>', 'light;'],
  ['<style>:root { color-scheme: dark light }</style>x', 'light dark;'],
])('supports the dark theme only for pages that declare it: %s', (html, expected) => {
  expect(sanitizeHtmlSnapshot(html).srcDoc).toContain(`color-scheme: ${expected}`);
});

test('renders a page that supports both themes in the theme of the chat', () => {
  const page = '<style>:root { color-scheme: light dark }</style>x';
  const rootOf = (html: string) => read(sanitizeHtmlSnapshot(html, 'dark').srcDoc).documentElement;
  expect(rootOf(page).getAttribute('style')).toContain('color-scheme: dark');
  // A page without both themes gets no inline style, even though a theme was passed.
  expect(rootOf('<p>x</p>').getAttribute('style')).toBeNull();
});

test('keeps the attributes that page styles refer to, and rewrites form selectors', () => {
  const page = read(
    sanitizeHtmlSnapshot(
      `<html lang="de"><style>.a form > p { transform: none } form.b { gap: 1px } #form {}</style>
      <body class="a" onload="a()"><form class="b" id="c" action="/x"><p>x</p></form>`,
      'light',
    ).srcDoc,
  );
  const { documentElement: root, body } = page;
  expect([root.lang, root.dataset.theme, body.outerHTML]).toEqual([
    'de',
    'light',
    '<body class="a"><div class="b" id="c" data-form-disabled="true"><p>x</p></div></body>',
  ]);
  // The first style is the one that the function adds itself; the page's own follows.
  const [, rules] = page.querySelectorAll('style');
  // `:where` adds no specificity, so the new selector weighs as much as the plain `form` it
  // replaces.
  const form = 'div:where([data-form-disabled])';
  expect(rules?.textContent).toBe(
    `.a ${form} > p { transform: none } ${form}.b { gap: 1px } #form {}`,
  );
});

// Only `> form` is followed by an opening brace before any `}` or `;`. The area names run into one
// of those first, and `[form]` is ruled out by its bracket.
test('rewrites "form" in CSS only where it selects the element', () => {
  const css = `.p { grid-template-areas: "form side" } .p > form { grid-area: form; gap: 1px }
    @media print { [form] { order: 1 } }`;
  // The page needs a real form, because styles are left alone when there is none.
  const page = read(sanitizeHtmlSnapshot(`<style>${css}</style><form>x</form>`).srcDoc);
  expect(page.querySelectorAll('style')[1]?.textContent).toBe(
    css.replace('> form', '> div:where([data-form-disabled])'),
  );
});

test('lists at most eight different HTTPS links', () => {
  const link = (href: string) => `<a href="${href}">x</a>`;
  const good = Array.from({ length: 9 }, (_, index) => `https://a.b/${index}`);
  const bad = ['http://a.b/', 'javascript:a()', '/page', `https://a.b/${'x'.repeat(2048)}`];
  const html = [...bad, 'https://a.b/0', ...good].map(link).join('');
  expect(sanitizeHtmlSnapshot(html).links).toEqual(good.slice(0, 8));
});

test('extracts the visible text of a page', () => {
  // The script has to be removed because `textContent` would include its code. Line breaks shrink
  // to one space, but nothing is put between elements, hence `twothree`.
  expect(htmlTextExtract('<style>p{}</style><p>One\n  two</p><script>a</script><p>three')).toBe(
    'One twothree',
  );
});
