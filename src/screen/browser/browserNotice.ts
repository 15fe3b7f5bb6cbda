import { translate } from '../../i18n/translate';

const formerName = /\b(?:(?:open\s*)?kova\s*bot|open\s*kova)\b/gi;
const urlPattern = /https?:\/\/\S*/gi;
// biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern finds control characters
const controlCharacters = /[\u0000-\u001f\u007f]/g;

/** Cleans a message of the engine for display. Removes URLs, because they may contain secrets. */
export function cleanNotice(value: unknown): string {
  if (typeof value !== 'string') return '';
  const text = value.slice(0, 300).replace(formerName, 'Tolva').replace(urlPattern, '…');
  return text.replace(controlCharacters, ' ').trim();
}

export const botDisplayName = (name: string): string =>
  name.replace(formerName, 'Tolva').trim() || 'Tolva';

const noBrowserText =
  'На этом компьютере нет Chrome или Chromium. Установите Google Chrome — и браузер сразу будет готов.';

/** The reasons why a bot cannot have a browser. */
const browserProblems = new Map<unknown, string>([
  ['no_browser', noBrowserText],
  ['browser_off', 'Отключён в настройках сервера'],
  ['browser_forbidden', 'Инструменты браузера отключены для этого бота'],
]);

export function getBrowserProblemText(code: unknown): string | null {
  const text = browserProblems.get(code);
  return text ? translate(text) : null;
}
