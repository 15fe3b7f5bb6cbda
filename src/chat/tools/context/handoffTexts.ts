import type { Language } from '../../../i18n/translate';

// These texts are sent to the bot in the interface language at the start of the handoff. They are
// not displayed, so they are not in the catalogue.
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

const MAX_TITLE_LENGTH = 44;

export const summaryRequestPrompt = (language: Language): string => texts[language].request;

export function continuationPreamble(summary: string, language: Language): string {
  const { header, closing } = texts[language];
  return [header, '', summary.trim(), '', closing].join('\n');
}

export function continuationTitle(title: string, language: Language): string {
  const original = title.replace(/\s+/g, ' ').trim();
  // Does not cut a surrogate pair in half.
  const start = original.slice(0, MAX_TITLE_LENGTH - 1).replace(/[\uD800-\uDBFF]$/, '');
  const shortened = original.length > MAX_TITLE_LENGTH ? `${start}…` : original;
  return [texts[language].title, shortened].filter(Boolean).join(': ');
}
