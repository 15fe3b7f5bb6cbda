import { useEffect, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { EngineError } from '../../engine/errors';
import type { CatalogListing } from '../../engine/records/listing';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { sharingErrorInfo } from '../sharingErrors';
import { builtInConciergeListing } from './conciergeListing';
import { CONCIERGE_SLUG } from './listing';

interface Answer {
  listing: CatalogListing | null;
  error: string | null;
}

const nothing: Answer = { listing: null, error: null };

async function findListing(slug: string): Promise<Answer> {
  try {
    return { listing: await SharingApi.listing(slug), error: null };
  } catch (failure) {
    if (slug === CONCIERGE_SLUG) return { listing: builtInConciergeListing(), error: null };
    const isGone = failure instanceof EngineError && failure.status === 404;
    const gone = 'Этого бота нет на Витрине. Посмотрите других.';
    return { listing: null, error: isGone ? translate(gone) : sharingErrorInfo(failure).text };
  }
}

/** One entry of the showcase. What the list knows of it already is shown at once. */
export function useListing(slug: string, known: CatalogListing | null): Answer {
  const { language } = useI18n();
  const [answer, setAnswer] = useState<Answer & { slug: string }>({ ...nothing, slug });

  // biome-ignore lint/correctness/useExhaustiveDependencies: the engine sends texts in the language of the page
  useEffect(() => {
    let isCurrent = true;
    void findListing(slug).then((found) => {
      if (isCurrent) setAnswer({ ...found, slug });
    });
    return () => {
      isCurrent = false;
    };
  }, [slug, language]);

  const current = answer.slug === slug ? answer : nothing;
  const isSame = known?.slug === slug;
  return current.listing || current.error || !isSame ? current : { listing: known, error: null };
}
