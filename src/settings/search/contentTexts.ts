import { translate, uiLocale } from '../../i18n/translate';
import type { EngineHits, Look } from './askEngine';

/** What stands over the hits inside texts. */
export function contentTitle({ filter, scope }: Look): string {
  if (filter === 'waiting') return translate('Ждут меня · загруженные карточки');
  if (scope) return translate('Поиск по тексту внутри: {value0}', { value0: scope.name });
  return translate('По тексту сообщений и памяти');
}

/** How many hits there are, and how long the engine took. */
export function contentAside(
  { query }: Look,
  { state, tookMs, next }: EngineHits,
  count: number,
): string {
  if (state !== 'ready' || query === '') return '';
  const known = next ? `${count}+` : String(count);
  if (tookMs === null) return known;
  const digits = { minimumFractionDigits: 1, maximumFractionDigits: 1 };
  const took = tookMs.toLocaleString(uiLocale(), digits);
  return `${known}${translate(' · {value0} мс', { value0: took })}`;
}

/** How the search inside texts goes on. */
export function contentNote(
  { query, filter, scope }: Look,
  { state, error }: EngineHits,
  count: number,
  hasTitles: boolean,
): string {
  if (query === '' || filter === 'waiting') return '';
  if (state === 'error') return `${error} ${translate('Быстрые результаты сохранены.')}`;
  if (state === 'loading') {
    return scope
      ? translate('Ищем только у бота {value0}. Боты и диалоги остаются на виду.', {
          value0: scope.name,
        })
      : translate('Ищем по тексту. Боты и названия остаются выше.');
  }
  if (state !== 'ready' || count > 0) return '';
  if (scope) return translate('Внутри этого бота совпадений в тексте нет.');
  return hasTitles
    ? translate('В тексте совпадений нет; боты и названия показаны выше.')
    : translate('В тексте совпадений нет.');
}

/** How the search among titles goes on, and what a filter leaves out. */
export function listNote({ query, filter }: Look, { state, error }: EngineHits): string {
  if (filter === 'waiting') {
    return translate(
      'Показаны только открытые карточки уже загруженных диалогов. Занятость бота — не ожидание.',
    );
  }
  if (filter === 'settings') {
    return translate('Быстрый доступ к настоящим настройкам Web Shell.');
  }
  if (query === '' || (filter !== 'live' && filter !== 'no-cron')) return '';
  if (state === 'error') return error;
  if (state !== 'loading') return '';
  return translate('Ищем названия. Быстрые результаты остаются на виду.');
}
