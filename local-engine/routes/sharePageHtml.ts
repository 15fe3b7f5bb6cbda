/*
 * Builds the pages that a visitor of a share link can see: the shared app, the PIN form or a
 * notice that the link is closed. The functions only turn their arguments into HTML through
 * `htmlPage`, so the caller decides on the language, the state and the HTTP status.
 */
import { escapeHtml, htmlPage } from '../base/http/htmlPage';
import type { Language } from '../base/texts/language';
import type { ShareBrand } from '../workspaces/files/shares';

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

interface SharedApp {
  title: string;
  /** A complete HTML document. */
  app: string;
  brandMode: ShareBrand;
}

export function appPage(language: Language, { title, app, brandMode }: SharedApp): string {
  // A title of spaces counts as empty, so '  ' with the brand `tolva` gives 'Tolva'.
  const name = title.trim() || brands[brandMode];
  // Escaping keeps a quote in the document from ending the `srcdoc` attribute, and the browser
  // decodes it again for the frame. Without `allow-same-origin` the app gets an opaque origin, so
  // its scripts cannot reach the page around it.
  const frame = `<iframe sandbox="allow-scripts" title="${escapeHtml(name)}" srcdoc="${escapeHtml(app)}"></iframe>`;
  return htmlPage(language, name, `${frame}<footer>${brands[brandMode]}</footer>`);
}

/** Asks for the PIN without revealing anything about the page. */
export function pinPage(
  language: Language,
  brandMode: ShareBrand,
  result?: 'wrong' | 'tired',
): string {
  // `result` is also the key of its message, so a new result needs a text in both languages.
  const t = texts[language];
  return htmlPage(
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

export function closedPage(language: Language): string {
  const t = texts[language];
  return htmlPage(
    language,
    t.closedTitle,
    `<main><h1>${t.closedTitle}</h1><p>${t.closedText}</p></main>`,
  );
}
