/*
 * Shows one line about what the search covers: a note while loading, an error, the bot it is
 * limited to, or the sizes of the index. `useIndexStats` requests the counts on mount and again
 * when `api` changes, and `SearchStatus` turns its result into text. Loading and failure are
 * checked before the scope, so a limited search reports them too.
 */
import { useEffect, useState } from 'react';
import { tolvaSearchStats } from '../../engine/endpoints/search';
import type { SearchStats } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import type { EngineState } from '../../shell/engineState/types';
import { Spinner } from '../../shell/kit/Spinner';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { BotScope } from './localResults';

/** Loads the size of the engine's search index. Returns null while it loads. */
function useIndexStats({ api }: EngineState): SearchStats | 'error' | null {
  const [stats, setStats] = useState<SearchStats | 'error' | null>(null);
  useEffect(() => {
    const controller = new AbortController();
    // Both handlers check the signal, because the cleanup aborts the request on unmount or when
    // `api` changes. Without the check, the rejection of a cancelled request would be shown as an
    // error.
    tolvaSearchStats(api, controller.signal).then(
      (result) => !controller.signal.aborted && setStats(result),
      () => !controller.signal.aborted && setStats('error'),
    );
    return () => controller.abort();
  }, [api]);
  return stats;
}

/** Shows how much the search covers. */
export function SearchStatus({ scope }: { scope: BotScope | null }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const stats = useIndexStats(engine);
  // Groups the digits as the interface language does: 12345 becomes `12,345` in an English locale.
  const count = (value: number) => value.toLocaleString(uiLocale());
  const formatStatus = () => {
    if (!stats) return t('Боты доступны сразу, пока обновляется индекс поиска.');
    if (stats === 'error') {
      return t('Поиск по тексту временно недоступен. Боты и загруженные диалоги доступны.');
    }
    if (scope) return t('Только {value0} · автозадачи исключены', { value0: scope.name });
    const { threads, messages, memory } = stats.counts;
    return t('{value0} диалогов · {value1} сообщений · {value2} заметок', {
      value0: count(threads),
      value1: count(messages),
      value2: count(memory),
    });
  };
  return (
    <p className="tolva-search-status" role="status">
      {!stats && <Spinner />}
      {formatStatus()}
    </p>
  );
}
