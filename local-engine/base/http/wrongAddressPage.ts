/*
 * Builds the page for an address that leads nowhere, in English and Russian at once. The server
 * sets a first language, then a script in the page replaces it with the one stored in the browser,
 * and the style hides the text in the other. If the storage cannot be read, the server's choice
 * stays.
 */
import type { Language } from '../texts/language';
import { htmlPage } from './htmlPage';

const texts = {
  en: { title: 'There is nothing at this address', open: 'Open Tolva' },
  ru: { title: 'По этому адресу ничего нет', open: 'Открыть Tolva' },
};

/** Only the page itself can read the language and the theme that are chosen on this device. */
const applyChoices = `
try {
  const root = document.documentElement;
  root.lang = localStorage.getItem('tolva.ui.lang') ?? root.lang;
  root.dataset.theme = localStorage.getItem('tolva-2a-ui-theme') ?? 'dark';
} catch {}
`;

/**
 * Depends on `lang` of the root element, so changing that attribute is enough to switch the
 * visible text.
 */
const style = `
img { width: 64px; height: 64px; margin-bottom: 10px; }
:root[lang=en] main[lang=ru], :root[lang=ru] main[lang=en] { display: none; }
`;

const inLanguage = (language: Language): string => `<main lang="${language}">
<img src="/avatars/brand/lion-mark.svg" alt="">
<h1>${texts[language].title}</h1><a class="button" href="/">${texts[language].open}</a></main>`;

export const wrongAddressPage = (language: Language): string =>
  htmlPage(
    language,
    'Tolva',
    `<style>${style}</style><script>${applyChoices}</script>${inLanguage('en')}${inLanguage('ru')}`,
  );
