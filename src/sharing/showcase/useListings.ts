import { useEffect, useRef, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import type { CatalogListing } from '../../engine/records/listing';
import { useI18n } from '../../i18n/I18nProvider';
import { sharingErrorInfo } from '../sharingErrors';
import { builtInConciergeListing } from './conciergeListing';
import { mainBotListingFirst, mergeListings } from './rankListings';

const PAGE_SIZE = 50;

interface ListingsState {
  /** The latest query. */
  query: string;
  /** Null while it is loading for the first time. */
  shown: CatalogListing[] | null;
  /** The number of results that have loaded, and of all results. */
  loaded: number;
  total: number;
  error: string | null;
}

const loadPage = (query: string, offset = 0) => SharingApi.listings(query, offset, PAGE_SIZE);

/**
 * Loads the showcase, or the results of a search. Only the response to the latest request is
 * used.
 */
export function useListings() {
  const { language } = useI18n();
  const [catalogue, setCatalogue] = useState<ListingsState>({
    query: '',
    shown: null,
    loaded: 0,
    total: 0,
    error: null,
  });
  const [isLoadingMore, setIsLoadingMore] = useState(false);
  /** The first page without a query. It is kept between searches. */
  const firstPage = useRef<CatalogListing[] | null>(null);
  const latestRequest = useRef(0);

  /** Returns a function that says whether this request is still the latest one. */
  function startRequest(): () => boolean {
    latestRequest.current += 1;
    const own = latestRequest.current;
    return () => own === latestRequest.current;
  }

  async function load(text: string): Promise<void> {
    const query = text.trim();
    const isLatest = startRequest();
    setIsLoadingMore(false);
    setCatalogue((before) => ({
      ...before,
      query,
      error: null,
      shown: firstPage.current && before.shown,
    }));
    try {
      const [found, first] = await Promise.all([
        loadPage(query),
        query && !firstPage.current ? loadPage('').catch(() => ({ items: [] })) : null,
      ]);
      if (!isLatest()) return;
      const { items, total } = found;
      firstPage.current = query ? (first?.items ?? firstPage.current ?? []) : items;
      const shown = query ? mergeListings(items, firstPage.current) : mainBotListingFirst(items);
      setCatalogue({ query, shown, loaded: items.length, total, error: null });
    } catch (failure) {
      if (!isLatest()) return;
      const shown = firstPage.current ?? (query ? [] : [builtInConciergeListing()]);
      const error = sharingErrorInfo(failure).text;
      setCatalogue({ query, shown, loaded: 0, total: 0, error });
    }
  }

  function reload(): void {
    firstPage.current = null;
    void load(catalogue.query);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: the engine sends the texts in the selected language
  useEffect(() => {
    reload();
    return () => {
      startRequest();
    };
  }, [language]);

  async function loadMore(): Promise<void> {
    const { query, shown, loaded } = catalogue;
    const isLatest = startRequest();
    setIsLoadingMore(true);
    try {
      const { items, total } = await loadPage(query, loaded);
      if (!isLatest()) return;
      setCatalogue({
        query,
        shown: mergeListings(shown ?? [], items),
        loaded: loaded + items.length,
        // An empty page means that there are no more results, even if the total is higher.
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
