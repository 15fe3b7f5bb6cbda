import type { Language } from '../../../i18n/translate';

/**
 * Prepared messages that ask the bot to change its memory. The user can edit them before sending.
 */
export const memoryEditPrompt = (fact: string, language: Language): string =>
  language === 'ru'
    ? `Измени в своей памяти: «${fact}» → `
    : `Please update this in your memory: "${fact}" → `;

export const memoryForgetPrompt = (fact: string, language: Language): string =>
  language === 'ru'
    ? `Пожалуйста, забудь из своей памяти: «${fact}». Файлы не удаляй — только перестань использовать этот факт.`
    : `Please forget this from your memory: "${fact}". Don't delete files, just stop using this fact.`;

export const memoryRememberPrompt = (language: Language): string =>
  language === 'ru' ? 'Пожалуйста, запомни: ' : 'Please remember: ';
