import { useEffect, useRef, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import type { CatalogListing } from '../../engine/records/listing';
import { useI18n } from '../../i18n/I18nProvider';
import { sharingErrorInfo } from '../sharingErrors';
import { builtInConciergeListing } from './conciergeListing';
import { mainBotListingFirst, mergeListings } from './ranking';

const PAGE = 50;

interface Catalogue {
  /** What was asked for last. */
  query: string;
  /** Null until it is known. */
  shown: CatalogListing[] | null;
  /** How many answers to the query have come, and how many there are. */
  loaded: number;
  total: number;
  error: string | null;
}

const askForPage = (query: string, offset = 0) => SharingApi.listings(query, offset, PAGE);

/** The showcase, whole or for a task. Only the answer to the latest question counts. */
export function useListings() {
  const { language } = useI18n();
  const [catalogue, setCatalogue] = useState<Catalogue>({
    query: '',
    shown: null,
    loaded: 0,
    total: 0,
    error: null,
  });
  const [isLoadingMore, setIsLoadingMore] = useState(false);
  /** The first page without a query, which stays between searches. */
  const base = useRef<CatalogListing[] | null>(null);
  const latest = useRef(0);

  /** Gives whether no later question has been asked since. */
  function ask(): () => boolean {
    latest.current += 1;
    const own = latest.current;
    return () => own === latest.current;
  }

  async function load(text: string): Promise<void> {
    const query = text.trim();
    const isLatest = ask();
    setIsLoadingMore(false);
    setCatalogue((before) => ({
      ...before,
      query,
      error: null,
      shown: base.current && before.shown,
    }));
    try {
      const [found, first] = await Promise.all([
        askForPage(query),
        query && !base.current ? askForPage('').catch(() => ({ items: [] })) : null,
      ]);
      if (!isLatest()) return;
      const { items, total } = found;
      base.current = query ? (first?.items ?? base.current ?? []) : items;
      const shown = query ? mergeListings(items, base.current) : mainBotListingFirst(items);
      setCatalogue({ query, shown, loaded: items.length, total, error: null });
    } catch (failure) {
      if (!isLatest()) return;
      const shown = base.current ?? (query ? [] : [builtInConciergeListing()]);
      const error = sharingErrorInfo(failure).text;
      setCatalogue({ query, shown, loaded: 0, total: 0, error });
    }
  }

  function reload(): void {
    base.current = null;
    void load(catalogue.query);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: the engine sends texts in the language of the page
  useEffect(() => {
    reload();
    return () => {
      ask();
    };
  }, [language]);

  async function loadMore(): Promise<void> {
    const { query, shown, loaded } = catalogue;
    const isLatest = ask();
    setIsLoadingMore(true);
    try {
      const { items, total } = await askForPage(query, loaded);
      if (!isLatest()) return;
      setCatalogue({
        query,
        shown: mergeListings(shown ?? [], items),
        loaded: loaded + items.length,
        // An empty page is the end, whatever was counted before.
        total: items.length > 0 ? total : loaded,
        error: null,
      });
    } catch (failure) {
      if (!isLatest()) return;
      setCatalogue({ ...catalogue, error: sharingErrorInfo(failure).text });
    }
    setIsLoadingMore(false);
  }

  const hasMore = catalogue.loaded < catalogue.total;
  return { ...catalogue, load, reload, hasMore, loadMore, isLoadingMore };
}
