/*
 * Builds the heading, the aside and the notes of the search results from the criteria and the
 * state of the engine's answer. An empty string means that there is nothing to show. `contentNote`
 * reports progress and errors for the text section, and `listNote` does so for the filters that
 * search only titles, so an error does not appear twice.
 */
import { translate, uiLocale } from '../../i18n/translate';
import type { EngineHits, SearchCriteria } from './fetchEngineHits';

/** The heading above the matches in messages and notes. */
export function contentTitle({ filter, scope }: SearchCriteria): string {
  // Comes before the scope, so waiting cards keep their own heading even inside a bot.
  if (filter === 'waiting') return translate('Ждут меня · загруженные карточки');
  if (scope) return translate('Поиск по тексту внутри: {value0}', { value0: scope.name });
  return translate('По тексту сообщений и памяти');
}

/** The number of matches and the duration of the search. */
export function contentAside(
  { query }: SearchCriteria,
  { state, tookMs, next }: EngineHits,
  count: number,
): string {
  if (state !== 'ready' || query === '') return '';
  // A `next` means that the engine may have more matches, so a count of 60 is shown as `60+`.
  const countText = next ? `${count}+` : String(count);
  if (tookMs === null) return countText;
  // Exactly one decimal place: in an English locale 7 becomes `7.0` and 12.34 becomes `12.3`.
  const digits = { minimumFractionDigits: 1, maximumFractionDigits: 1 };
  const duration = tookMs.toLocaleString(uiLocale(), digits);
  return `${countText}${translate(' · {value0} мс', { value0: duration })}`;
}

/** The state of the search in messages and notes. */
export function contentNote(
  { query, filter, scope }: SearchCriteria,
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
  // Only a finished search may say that nothing was found. In the state `idle` no answer exists
  // yet, so the note stays empty.
  if (state !== 'ready' || count > 0) return '';
  if (scope) return translate('Внутри этого бота совпадений в тексте нет.');
  return hasTitles
    ? translate('В тексте совпадений нет; боты и названия показаны выше.')
    : translate('В тексте совпадений нет.');
}

/** The state of the search in titles, or a description of the filter. */
export function listNote({ query, filter }: SearchCriteria, { state, error }: EngineHits): string {
  if (filter === 'waiting') {
    return translate(
      'Показаны только открытые карточки уже загруженных диалогов. Занятость бота — не ожидание.',
    );
  }
  if (filter === 'settings') {
    return translate('Быстрый доступ к настоящим настройкам Web Shell.');
  }
  // Under the other filters with an engine search, `contentNote` already reports its state.
  if (query === '' || (filter !== 'live' && filter !== 'no-cron')) return '';
  if (state === 'error') return error;
  if (state !== 'loading') return '';
  return translate('Ищем названия. Быстрые результаты остаются на виду.');
}
