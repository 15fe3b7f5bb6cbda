/**
 * Default style for pages of bots, both in the static preview and in the running app. As a
 * cascade layer, it gives way to every rule of the page. The margin of the body stays that of the
 * browser, because pages expect it and remove it themselves.
 */
export const baseStyle = `@layer tolva {
:root { font-family: Inter, system-ui, sans-serif; }
body { background: transparent; color: CanvasText; overflow-wrap: anywhere; }
button, input, select, textarea { font: inherit; }
a { color: inherit; text-decoration: underline; }
img, svg, video { max-width: 100%; height: auto; }
*, ::before, ::after { box-sizing: border-box; }
}`;

/** In a card, a page has no margin. Only pages without any style of their own get padding. */
export const cardStyle = `${baseStyle}
@layer tolva {
body { margin: 0; }
:root:not(:has(style ~ style, body style)) body { padding: 8px 16px; }
}`;
