// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { renderFormulaHtml } from './renderFormulaHtml';

it('renders a formula, and shows HTML in it as text', () => {
  const html = renderFormulaHtml({ tex: '\\frac{a}{b} \\text{<img src=x>}', display: true });
  const place = document.createElement('div');
  // Parsing the HTML shows what a page would build from it: unescaped markup from the TeX would
  // become an `img` element here.
  place.innerHTML = html;
  expect(place.querySelector('.katex-display .mfrac')).not.toBeNull();
  // KaTeX writes spaces in text mode as non-breaking spaces, which `\s` matches.
  expect(place.textContent).toMatch(/<img\ssrc=x>/);
  expect(place.querySelector('img')).toBeNull();
});

// The cases fail at different stages. The 20,000 characters exceed the limit of 10,000 before
// KaTeX runs, while the expansion case has a short source that grows to 50 × 50 = 2,500 copies of
// `x^2`, so only its output is too large.
it.each([
  ['a syntax error', '\\frac{a}'],
  ['a link', '\\href{https://a.example}{a}'],
  ['a picture', '\\includegraphics{https://a.example/a.png}'],
  ['a style', '\\htmlStyle{position:fixed}{a}'],
  ['an endless recursive definition', '\\def\\a{\\a x}\\a'],
  ['100 nested elements', `${'\\sqrt{'.repeat(100)}a${'}'.repeat(100)}`],
  ['too many elements after expansion', `\\def\\a{${'x^2'.repeat(50)}}${'\\a'.repeat(50)}`],
  ['a source above the length limit', 'x'.repeat(20_000)],
])('rejects a formula with %s', (_name, tex) => {
  expect(() => renderFormulaHtml({ tex, display: false })).toThrow();
});
