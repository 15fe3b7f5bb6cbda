/*
 * Loads one listing by its slug and shows it as an expanded card, reporting the localized title to
 * the parent for its title bar or the document title. An error takes precedence over a listing
 * that is already known.
 */
import { useEffect } from 'react';
import type { CatalogListing } from '../../engine/records/listing';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Skeleton } from '../../shell/kit/Skeleton';
import { localizeListing } from '../listingTexts';
import { SharingNotice } from '../SharingNotice';
import { ListingCard } from './ListingCard';
import { useListing } from './useListing';

interface ListingPageProps {
  slug: string;
  /**
   * The listing as the list already knows it. It is shown until the complete listing has loaded.
   */
  known: CatalogListing | null;
  onTitle: (title: string) => void;
  onList: () => void;
  onWithdrawn?: () => void;
}

/** The page of one bot in the showcase. */
export function ListingPage({ slug, known, onTitle, onList, onWithdrawn }: ListingPageProps) {
  const { t } = useI18n();
  const { listing, error } = useListing(slug, known);
  const title = listing && localizeListing(listing).title;
  // `onTitle` is a dependency, so parents should pass a stable function. A new one on each render
  // would report the title each time.
  useEffect(() => {
    if (title) onTitle(title);
  }, [title, onTitle]);
  if (error) {
    return (
      <SharingNotice tone="error">
        <p>{error}</p>
        <Button size="sm" onClick={onList}>
          {t('Другие боты')}
        </Button>
      </SharingNotice>
    );
  }
  if (!listing) return <Skeleton label={t('Загружаем…')} lines={2} />;
  // The key gives each bot a fresh card, so an open demo or form does not carry over to the next
  // slug.
  return <ListingCard key={slug} listing={listing} expanded onWithdrawn={onWithdrawn} />;
}
