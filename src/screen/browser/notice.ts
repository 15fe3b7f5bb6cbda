import { translate } from '../../i18n/translate';

const formerName = /\b(?:(?:open\s*)?kova\s*bot|open\s*kova)\b/gi;
const address = /https?:\/\/\S*/gi;
// biome-ignore lint/suspicious/noControlCharactersInRegex: a sentence holds none of them
const control = /[\u0000-\u001f\u007f]/g;

/** A sentence of the engine as people may read it: without addresses, which may hold secrets. */
export function cleanNotice(value: unknown): string {
  if (typeof value !== 'string') return '';
  const text = value.slice(0, 300).replace(formerName, 'Tolva').replace(address, '…');
  return text.replace(control, ' ').trim();
}

export const botDisplayName = (name: string): string =>
  name.replace(formerName, 'Tolva').trim() || 'Tolva';

const noBrowserText =
  'На этом компьютере нет Chrome или Chromium. Установите Google Chrome — и браузер сразу будет готов.';

/** What keeps a bot from having a browser, beside not having opened one. */
const obstacles = new Map<unknown, string>([
  ['no_browser', noBrowserText],
  ['browser_off', 'Отключён в настройках сервера'],
  ['browser_forbidden', 'Инструменты браузера отключены для этого бота'],
]);

export function obstacleText(code: unknown): string | null {
  const text = obstacles.get(code);
  return text ? translate(text) : null;
}
