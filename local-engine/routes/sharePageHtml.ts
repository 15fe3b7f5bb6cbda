import type { ShareBrand } from '../workspaces/files/shares';

export type PageLanguage = 'en' | 'ru';

const brands: Record<ShareBrand, string> = { tolva: 'Tolva', vantrel: 'Vantrel Concierge' };

const texts = {
  en: {
    pinTitle: 'This page has a PIN',
    pinText: 'Ask the person who sent you the link for it.',
    open: 'Open',
    wrong: 'This PIN is wrong.',
    tired: 'Too many wrong tries. Please try again in a few hours, or ask for a new link.',
    closedTitle: 'There is no page here',
    closedText:
      'The link has expired or was closed. Ask the person who sent it to you for a new one.',
  },
  ru: {
    pinTitle: 'Страница открывается по PIN-коду',
    pinText: 'Его вам сообщил тот, кто прислал ссылку.',
    open: 'Открыть',
    wrong: 'PIN-код не подходит.',
    tired:
      'Слишком много неверных попыток. Попробуйте через несколько часов или попросите новую ссылку.',
    closedTitle: 'Страницы здесь нет',
    closedText: 'Срок ссылки истёк, или её закрыли. Попросите новую у того, кто её прислал.',
  },
};

const escapeHtml = (text: string): string =>
  text
    .replaceAll('&', '&amp;')
    .replaceAll('"', '&quot;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;');

const style = `
:root { color-scheme: light dark; --back: #fbf9f5; --card: #fff; --line: rgb(42 32 13 / 15%);
  --text: #25221c; --quiet: #6a6357; --accent: #80601f; --on-accent: #fff; --bad: #a5402f; }
@media (prefers-color-scheme: dark) { :root { --back: #131210; --card: #211f1b;
  --line: rgb(255 255 255 / 12%); --text: #eeeae2; --quiet: #9a9287; --accent: #c9a96e;
  --on-accent: #1d1608; --bad: #e08a7c; } }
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
input, button { min-height: 46px; border-radius: 10px; font: inherit; font-size: 16px; }
input { flex: 1; min-width: 0; padding: 0 14px; border: 1px solid var(--line);
  background: var(--card); color: inherit; letter-spacing: 2px; }
button { padding: 0 18px; border: 0; background: var(--accent); color: var(--on-accent);
  font-weight: 500; cursor: pointer; }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }
[role=alert] { margin-top: 12px; color: var(--bad); }
`;

const page = (language: PageLanguage, title: string, body: string): string => `<!doctype html>
<html lang="${language}"><head><meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(title)}</title><style>${style}</style></head><body>${body}</body></html>`;

interface SharedApp {
  title: string;
  /** A complete HTML document. */
  app: string;
  brandMode: ShareBrand;
}

export function appPage(language: PageLanguage, { title, app, brandMode }: SharedApp): string {
  const name = title.trim() || brands[brandMode];
  const frame = `<iframe sandbox="allow-scripts" title="${escapeHtml(name)}" srcdoc="${escapeHtml(app)}"></iframe>`;
  return page(language, name, `${frame}<footer>${brands[brandMode]}</footer>`);
}

/** Asks for the PIN without revealing anything about the page. */
export function pinPage(
  language: PageLanguage,
  brandMode: ShareBrand,
  result?: 'wrong' | 'tired',
): string {
  const t = texts[language];
  return page(
    language,
    brands[brandMode],
    `<main><h1>${t.pinTitle}</h1><p>${t.pinText}</p>
<form method="post"><input name="pin" aria-label="PIN" maxlength="12" required autofocus
  autocomplete="one-time-code" autocapitalize="off" autocorrect="off" spellcheck="false"${
    result === 'wrong' ? ' aria-invalid="true"' : ''
  }><button>${t.open}</button></form>
${result ? `<p role="alert">${t[result]}</p>` : ''}</main><footer>${brands[brandMode]}</footer>`,
  );
}

export function closedPage(language: PageLanguage): string {
  const t = texts[language];
  return page(
    language,
    t.closedTitle,
    `<main><h1>${t.closedTitle}</h1><p>${t.closedText}</p></main>`,
  );
}
