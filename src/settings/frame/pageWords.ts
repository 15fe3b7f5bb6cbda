import { foldText } from '../../i18n/holdsText';

/**
 * What stands on each page, in the words by which people look for it, in both languages. A page is
 * found by them as by its name.
 */
const pageWords: Record<string, string> = {
  general:
    'language язык chat color colour цвет чата enter send key отправка клавиша microphone микрофон sound звук',
  account: 'owner владелец email почта sign out log out выйти выход session сессия devices',
  node: 'computer компьютер version версия address адрес',
  ai: 'model модель provider провайдер api key ключ api ollama lm studio openai claude gemini connect подключить',
  groups: 'backup model запасная модель failover group группа',
  voice: 'voice голос speech речь speak listen озвучка слушать read aloud вслух',
  servers: 'model server сервер моделей ollama lm studio',
  helpers: 'image picture картинка изображение video видео',
  usage:
    'usage spending cost money price budget tokens расход деньги цена бюджет токены limit лимит cap',
  limits: 'limit лимит storage место file size размер файла',
  import:
    'backup restore archive save copy резервная копия бэкап восстановить восстановление архив',
  appearance:
    'theme тема dark light темная светлая color colour цвет accent акцент look вид classic классический privacy приватность',
  vault: 'password пароль secret секрет api key ключ token токен login логин',
  computers:
    'browser браузер chrome chromium local network lan локальная сеть доступ access proxy прокси vps ssh server сервер vnc screen экран desktop рабочий стол remote удаленный компьютер',
  features: 'features функции bookmarks закладки suggestions подсказки notifications уведомления',
  permissions:
    'allow always approve approval ask access rights разрешить всегда одобрение спрашивать доступ права',
  skills: 'skill навык tool инструмент plugin плагин mcp server сервер',
};

/** Whether each word of a query stands in the texts of a page or among its words. */
export function isFoundBy(query: string, texts: string[], page = ''): boolean {
  const known = foldText([...texts, pageWords[page] ?? ''].join(' '));
  return foldText(query)
    .split(/\s+/)
    .every((word) => known.includes(word));
}

export const wordsOfPage = (page: string): string => pageWords[page] ?? '';
