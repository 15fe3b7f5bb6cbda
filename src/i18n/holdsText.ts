import { uiLocale } from './translate';

/** Capitals count as small letters, and ё as the е that people type for it. */
export const foldText = (text: string): string =>
  text.toLocaleLowerCase(uiLocale()).replaceAll('ё', 'е');

/** Whether a text holds what somebody looks for. */
export const holdsText = (text: string, wanted: string): boolean =>
  foldText(text).includes(foldText(wanted.trim()));
