/*
 * Connects the search field, the example chips and the result cards to one catalogue state from
 * useListings. A submitted search or a chip goes through search, which fills the field and loads
 * the task; the loaded listings are then ranked into relevant ones and others, each drawn as a
 * section of cards. The query of the catalogue, not the text in the field, drives the ranking and
 * the empty state, so typing changes no results until the field is submitted or emptied.
 */
import { type ReactNode, useMemo, useState } from 'react';
import type { CatalogListing } from '../../engine/records/listing';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Skeleton } from '../../shell/kit/Skeleton';
import { PrivateBotsGate } from '../privateBots/PrivateBotsGate';
import { ListingCard } from './ListingCard';
import { rankListings } from './rankListings';
import { ShowcaseEmptyState } from './ShowcaseEmptyState';
import { TaskChips, TaskSearch } from './TaskSearch';
import { useListings } from './useListings';
import { useOptionalWorkspace } from './useOptionalWorkspace';
import './ShowcaseList.css';

interface ShowcaseListProps {
  onOpenListing: (slug: string, listing: CatalogListing) => void;
  /** Creates a new bot for the task. */
  onCreateBot: (task: string) => void;
}

/** Searches the showcase and lists the results. */
export function ShowcaseList({ onOpenListing, onCreateBot }: ShowcaseListProps) {
  const { t } = useI18n();
  const isSignedIn = useOptionalWorkspace() !== null;
  const catalogue = useListings();
  const { query, shown, error, load } = catalogue;
  const [text, setText] = useState('');
  // shown is null until listings have arrived, and an empty array stands in for it. The null
  // itself still matters below, where it selects the skeleton instead of the empty state.
  const ranked = useMemo(() => rankListings(shown ?? [], query), [shown, query]);
  // Sets the text as well, so a chip or a reset also updates the search field.
  const search = (task: string) => {
    setText(task);
    void load(task);
  };
  const changeText = (typed: string) => {
    setText(typed);
    // An empty search field shows all bots again.
    if (!typed && query) void load('');
  };
  // relevant can be empty while others is not. A search without a match then shows the empty state
  // with the remaining bots below it.
  const { relevant, others, isSearch } = ranked;
  const cards = (listings: CatalogListing[]) => (
    <div className="r19-grid">
      {listings.map((listing) => {
        // A listing without a slug falls back to its id as the key and gets no onOpen, since the
        // slug is what onOpenListing needs.
        const { slug, id } = listing;
        return (
          <ListingCard
            key={slug || id}
            listing={listing}
            onOpen={slug ? () => onOpenListing(slug, listing) : undefined}
            onWithdrawn={catalogue.reload}
          />
        );
      })}
    </div>
  );
  return (
    <div className="r19-explore" data-r19-explore="" data-signed-in={isSignedIn || undefined}>
      <TaskSearch text={text} onTextChange={changeText} onSearch={search} />
      <TaskChips query={query} onLook={search} />
      {isSignedIn && <PrivateBotsGate variant="explore" />}
      {error && relevant.length + others.length > 0 && (
        <p role="status">{t('Каталог обновляется — показываем Tolva Concierge.')}</p>
      )}
      {!shown && <Skeleton label={t('Загружаем…')} lines={2} />}
      {shown && relevant.length === 0 && (
        <ShowcaseEmptyState
          query={query}
          error={error}
          onReset={() => search('')}
          onCreateBot={onCreateBot}
        />
      )}
      {shown && relevant.length > 0 && (
        <ListingSection title={isSearch && t('Лучшее для вашей задачи')} count={relevant.length}>
          {cards(relevant)}
        </ListingSection>
      )}
      {others.length > 0 && (
        <ListingSection title={t('Другие боты')} count={others.length}>
          {cards(others)}
        </ListingSection>
      )}
      {catalogue.hasMore && (
        <Button disabled={catalogue.isLoadingMore} onClick={catalogue.loadMore}>
          {t(catalogue.isLoadingMore ? 'Загружаем…' : 'Показать ещё')}
        </Button>
      )}
    </div>
  );
}

interface ListingSectionProps {
  /**
   * false outside a search, which hides the heading together with its count.
   */
  title: string | false;
  count: number;
  children: ReactNode;
}

function ListingSection({ title, count, children }: ListingSectionProps) {
  return (
    <section className="r19-section">
      {title && (
        <h2>
          {title} <span>{count}</span>
        </h2>
      )}
      {children}
    </section>
  );
}
