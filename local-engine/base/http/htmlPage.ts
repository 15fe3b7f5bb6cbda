/*
 * Builds complete HTML pages that need no other file, with the styles inside the page. The title
 * is escaped here, but the body goes in as markup, so callers must pass their own texts through
 * escapeHtml first. The language comes from the first entry of Accept-Language alone: "ru-RU,en"
 * gives Russian, while "en,ru" gives English.
 */
import type { Context } from 'hono';
import type { Language } from '../texts/language';

/** Returns the language of the browser, for visitors of whom the engine knows nothing else. */
export const readBrowserLanguage = (c: Context): Language =>
  /^\s*ru\b/i.test(c.req.header('accept-language') ?? '') ? 'ru' : 'en';

/**
 * The ampersand must be replaced first. Otherwise "<" would become "&lt;" and then "&amp;lt;", and
 * the page would show the entity instead of the character. Single quotes stay as they are, so put
 * attribute values in double quotes.
 */
export const escapeHtml = (text: string): string =>
  text
    .replaceAll('&', '&amp;')
    .replaceAll('"', '&quot;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;');

/**
 * Used twice in the style below, for a dark system and for a page that asks for dark, so that both
 * look the same.
 */
const darkColors = `color-scheme: dark; --back: #131210; --card: #211f1b;
  --line: rgb(255 255 255 / 12%); --text: #eeeae2; --quiet: #9a9287; --accent: #c9a96e;
  --on-accent: #1d1608; --bad: #e08a7c;`;

/**
 * The light colours are the default. A dark system overrides them unless data-theme is "light",
 * and "dark" applies on any system. An iframe takes the height that the footer leaves.
 */
const style = `
:root { color-scheme: light; --back: #fbf9f5; --card: #fff; --line: rgb(42 32 13 / 15%);
  --text: #25221c; --quiet: #6a6357; --accent: #80601f; --on-accent: #fff; --bad: #a5402f; }
@media (prefers-color-scheme: dark) { :root:not([data-theme=light]) { ${darkColors} } }
:root[data-theme=dark] { ${darkColors} }
* { box-sizing: border-box; }
body { display: flex; flex-direction: column; height: 100dvh; margin: 0; background: var(--back);
  color: var(--text); font: 15px/1.5 system-ui, sans-serif; }
iframe { flex: 1; width: 100%; min-height: 0; border: 0; }
footer { padding: 7px 16px; color: var(--quiet); font-size: 12px; text-align: center; }
iframe + footer { border-top: 1px solid var(--line); }
main { margin: auto; padding: 24px; width: min(380px, 100%); text-align: center; }
h1 { margin: 0 0 6px; font-size: 20px; font-weight: 600; text-wrap: balance; }
p { margin: 0; color: var(--quiet); text-wrap: balance; }
form { display: flex; gap: 8px; margin-top: 20px; }
input, button, .button { min-height: 46px; border-radius: 10px; font: inherit; font-size: 16px; }
input { flex: 1; min-width: 0; padding: 0 14px; border: 1px solid var(--line);
  background: var(--card); color: inherit; letter-spacing: 2px; }
button, .button { padding: 0 18px; border: 0; background: var(--accent); color: var(--on-accent);
  font-weight: 500; cursor: pointer; }
.button { display: inline-block; margin-top: 14px; line-height: 46px; text-decoration: none; }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }
[role=alert] { margin-top: 12px; color: var(--bad); }
`;

/**
 * Returns a page that the engine shows without the client. It follows the colours of the system,
 * unless the attribute `data-theme` names others.
 */
export const htmlPage = (
  language: Language,
  title: string,
  body: string,
): string => `<!doctype html>
<html lang="${language}"><head><meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(title)}</title><style>${style}</style></head><body>${body}</body></html>`;
