/**
 * The default style for pages of bots, both in the static preview and in the running app. It is
 * in a cascade layer, so that every rule of the page overrides it. It leaves the browser's margin
 * of `body` unchanged, because pages expect that margin and remove it themselves.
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
