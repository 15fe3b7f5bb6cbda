/**
 * How a page looks where it says nothing itself, the same while it stands still and when it runs. As a
 * layer it gives way to every rule of the page. Room around the body is left to the browser, whose
 * measure pages expect and take away.
 */
export const baseStyle = `@layer tolva {
:root { font-family: Inter, system-ui, sans-serif; }
body { background: transparent; color: CanvasText; overflow-wrap: anywhere; }
button, input, select, textarea { font: inherit; }
a { color: inherit; text-decoration: underline; }
img, svg, video { max-width: 100%; height: auto; }
*, ::before, ::after { box-sizing: border-box; }
}`;

/** In its card a page reaches to the edges, except for one that brings no style of its own. */
export const cardStyle = `${baseStyle}
@layer tolva {
body { margin: 0; }
:root:not(:has(style ~ style, body style)) body { padding: 8px 16px; }
}`;
