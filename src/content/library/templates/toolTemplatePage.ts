/*
 * Turns a template into a single HTML document with its styles, texts, example data and scripts
 * inline. The page scripts are written as modules but run as one classic script, so they share a
 * scope, and their top-level names must not clash. What they import from each other, and the
 * constants `texts` and `sample`, are found in that scope.
 */
import type { Language } from '../../../i18n/translate';
import style from './page.css?raw';
import common from './page.js?raw';
import type { TemplateSource } from './types';

const commonTexts = {
  ru: {
    sample: 'Пример данных',
    sent: 'Отправлено консьержу',
    notSent: 'Откройте страницу в Tolva, чтобы отправить выбор',
  },
  en: {
    sample: 'Sample data',
    sent: 'Sent to your concierge',
    notSent: 'Open this page in Tolva to send your choice',
  },
};

/** All scripts of a page are joined into one, so their imports and exports are removed. */
const removeModuleSyntax = (source: string): string =>
  source.replace(/^import [^;]*;\n+/gm, '').replace(/^export /gm, '');

/**
 * The value is written as JSON, which is also a valid JavaScript expression. Both constants must
 * stand before the scripts, which read them as soon as they run.
 */
const declareConstant = (name: string, value: unknown): string =>
  `const ${name} = ${JSON.stringify(value, null, 2)};\n`;

/**
 * Builds the self-contained HTML page of a template. The user can also download and open it
 * outside the canvas.
 */
export function toolTemplatePage<Texts extends { intro: string }>(
  source: TemplateSource<Texts>,
  language: Language,
): string {
  const title = language === 'ru' ? source.title : source.titleEn;
  // The `sample` label goes straight into the HTML. The other common texts are merged into the
  // script's `texts`, where an entry of the template with the same key wins.
  const { sample, ...others } = commonTexts[language];
  const texts = source.texts[language];
  // The common script comes first because the later ones call its functions while they start.
  const scripts = [common, ...source.scripts].map(removeModuleSyntax);
  return `<!doctype html>
<html lang="${language}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="tolva-state" content="${source.id}">
<!-- tolva:libs=${source.library ? `${source.library},` : ''}lucide -->
<title>${title}</title>
<style>
${style}${source.style ?? ''}</style>
</head>
<body>
<main class="wrap">
<h1>${title}</h1>
<div class="intro">
  <p class="muted">${texts.intro}</p>
  <div class="tags">
    <span class="tag" id="sample">${sample}</span>
    <span class="tag">Vantrel Concierge</span>
  </div>
</div>
${source.markup(texts)}
</main>
<div id="toast" class="toast" role="status"></div>
<script>
${declareConstant('texts', { ...others, ...texts })}
${declareConstant('sample', source.sample[language])}
${scripts.join('\n')}</script>
</body>
</html>
`;
}
