import type { Language } from '../../../i18n/translate';

// What goes to the bot follows the interface language of the moment in which the move began, so
// these texts are no part of the catalogue.
const texts = {
  en: {
    request:
      'Write a short structured summary of this chat so we can continue in a fresh chat. Sections: 1) Goal; 2) What is decided and done; 3) Key facts, links, paths and numbers; 4) Open questions; 5) Next steps. Summary only, no intro. Up to 300 words.',
    header: 'Context from the previous chat (summary):',
    closing:
      "Let's continue from here. Briefly confirm you have the context and suggest the next step.",
    title: 'Continued',
  },
  ru: {
    request:
      'Сделай краткую структурированную выжимку этого чата, чтобы продолжить работу в новом чистом чате. Разделы: 1) Цель; 2) Что уже решено и сделано; 3) Ключевые факты, ссылки, пути и цифры; 4) Открытые вопросы; 5) Следующие шаги. Только выжимка, без вступления. До 300 слов.',
    header: 'Контекст из прошлого чата (выжимка):',
    closing: 'Продолжаем отсюда. Подтверди коротко, что понял контекст, и предложи следующий шаг.',
    title: 'Продолжение',
  },
};

const longestTitle = 44;

export const summaryRequestPrompt = (language: Language): string => texts[language].request;

export function continuationPreamble(summary: string, language: Language): string {
  const { header, closing } = texts[language];
  return [header, '', summary.trim(), '', closing].join('\n');
}

export function continuationTitle(title: string, language: Language): string {
  const old = title.replace(/\s+/g, ' ').trim();
  // A sign of two code units is never cut in half.
  const start = old.slice(0, longestTitle - 1).replace(/[\uD800-\uDBFF]$/, '');
  const short = old.length > longestTitle ? `${start}…` : old;
  return [texts[language].title, short].filter(Boolean).join(': ');
}
