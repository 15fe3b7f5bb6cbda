/*
 * Loads one listing by its slug and loads it again when the language changes. `loadListing` turns
 * a failed request into an error text, and the hook chooses between the loaded result and the
 * record that the caller already has.
 */
import { useEffect, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { EngineError } from '../../engine/errors';
import type { CatalogListing } from '../../engine/records/listing';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { sharingErrorInfo } from '../sharingErrors';
import { builtInConciergeListing } from './conciergeListing';
import { CONCIERGE_SLUG } from './listing';

interface ListingResult {
  listing: CatalogListing | null;
  error: string | null;
}

const emptyResult: ListingResult = { listing: null, error: null };

async function loadListing(slug: string): Promise<ListingResult> {
  try {
    return { listing: await SharingApi.listing(slug), error: null };
  } catch (failure) {
    // Any failure leads here, even a 404, so the concierge page shows the built-in listing instead
    // of an error.
    if (slug === CONCIERGE_SLUG) return { listing: builtInConciergeListing(), error: null };
    const isGone = failure instanceof EngineError && failure.status === 404;
    const gone = 'Этого бота нет на Витрине. Посмотрите других.';
    return { listing: null, error: isGone ? translate(gone) : sharingErrorInfo(failure).text };
  }
}

/**
 * Loads a showcase listing. Until it has loaded, the result is `known`, the record from the list.
 */
export function useListing(slug: string, known: CatalogListing | null): ListingResult {
  const { language } = useI18n();
  // The slug is stored with the result to show which listing it belongs to.
  const [result, setResult] = useState<ListingResult & { slug: string }>({ ...emptyResult, slug });

  // biome-ignore lint/correctness/useExhaustiveDependencies: the engine sends the texts in the selected language
  useEffect(() => {
    let isCurrent = true;
    void loadListing(slug).then((found) => {
      if (isCurrent) setResult({ ...found, slug });
    });
    return () => {
      isCurrent = false;
    };
  }, [slug, language]);

  // Just after a change from one slug to another, the state still holds the old listing. After a
  // change of language, the old texts stay until the new ones arrive.
  const current = result.slug === slug ? result : emptyResult;
  const isSame = known?.slug === slug;
  // An error takes precedence over `known`, so a listing that failed to load is not shown from the
  // list.
  return current.listing || current.error || !isSame ? current : { listing: known, error: null };
}
