// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { renderDiagram } from './renderDiagram';
import { cleanSvg } from './renderMermaid';

const inSvg = (content: string) => `<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`;

// Without a canvas, the renderer uses its built-in font metrics.
vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null);

// The label combines a non-breaking space with `&`, two characters that must survive the way from
// Mermaid through the sanitizer and the XML serializer.
it('draws a diagram, and removes only external references from it', async () => {
  const source =
    'flowchart LR\n A@{ img: "https://evil.example/a.png", label: "Anna\u00a0&" } --> B';
  const svg = await renderDiagram({ id: 'tolva-mermaid-seq65-1', code: source });
  const countParts = (text: string) => text.match(/<(?:path|rect|text)\b/g)?.length;
  // Proves that the address is in the input, so that its absence below is the work of `cleanSvg`.
  expect(svg).toContain('evil.example');
  const clean = cleanSvg(svg);
  expect(clean).not.toContain('evil.example');
  expect(countParts(clean)).toBe(countParts(svg));
  // Parses the result as strictly as a program that opens a saved SVG file: markup that is only
  // valid as HTML would give a `parsererror`.
  const parsed = new DOMParser().parseFromString(clean, 'image/svg+xml');
  expect(parsed.querySelector('parsererror')).toBeNull();
  expect(parsed.documentElement.textContent).toContain('Anna\u00a0&');
  // Users may open the saved SVG in other programs, many of which do not support CSS variables.
  expect(clean).not.toContain('var(');
  await expect(renderDiagram({ id: 'a', code: 'flowchart LR\n A -->' })).rejects.toThrow();
});

it.each([
  '<script>a</script>',
  '<style>@import "https://evil.example"</style>',
  '<foreignObject><img src="https://evil.example"/></foreignObject>',
  '<image href="https://evil.example/a.png"/>',
  '<image xlink:href="//evil.example/a.png"/>',
  '<image href="data:image/svg+xml,evil"/>',
  '<rect fill="url(https://evil.example)"/>',
  `<rect style="fill:url( 'https://evil.example' )"/>`,
  '<a href="https://evil.example"><text>a</text></a>',
  '<rect onclick="evil()"/>',
])('removes the unsafe content from %s', (content) => {
  // Every case contains at least one of these words, so a match means that part of the unwanted
  // content is left. The harmless element around it may stay, such as a `rect` without its `fill`.
  expect(cleanSvg(inSvg(content))).not.toMatch(/evil|script|import/);
});

// PNG data passes as a raster image, unlike the SVG data above, and `url(#g)` passes because its
// target starts with `#`.
it('keeps embedded images and internal references', () => {
  const content = '<image href="data:image/png;base64,AA=="></image><rect fill="url(#g)"></rect>';
  expect(cleanSvg(inSvg(content))).toMatch(/href="data:image\/png;base64,AA==".*fill="url\(#g\)"/);
});
