/*
 * Draws one bot of the showcase as a card, both in the list and, with `expanded`, on the bot's own
 * page. The catalog listing is localized once at the top, and the small components below receive
 * that result. The `mode` state decides what the bottom of the card holds: the action buttons, the
 * demo chat, the access form or the report form. Buttons and the menu change the mode, and closing
 * a form or the demo returns to the actions.
 */
import { Check, ExternalLink, Eye, Laptop, Lock, MessageCircle } from 'lucide-react';
import { type ReactNode, useId, useMemo, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import type { CatalogListing } from '../../engine/records/listing';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { MoreMenu } from '../../shell/kit/MoreMenu';
import { localizeListing } from '../listingTexts';
import { showSharingToast } from '../SharingToastHost';
import { sharingErrorInfo } from '../sharingErrors';
import { DemoChat } from './DemoChat';
import { ListingCover } from './ListingCover';
import type { Listing } from './listing';
import { ReportListingForm } from './ReportListingForm';
import { RequestAccessForm } from './RequestAccessForm';
import { listingRightsChips, type RightsChip } from './rightsChips';
import { useOptionalWorkspace } from './useOptionalWorkspace';
import './ListingCard.css';

interface ListingCardProps {
  listing: CatalogListing;
  /** Opens the page of the listing. */
  onOpen?: () => void;
  /** Whether the card is shown on the page of the listing. */
  expanded?: boolean;
  /** Called after the owner has removed the listing from the showcase. */
  onWithdrawn?: () => void;
}

/**
 * The card shows one of these at a time. Leaving a mode unmounts its component, so a half-written
 * form or the state held inside it is gone afterwards.
 */
type Mode = 'actions' | 'demo' | 'request' | 'report';

/**
 * Translation keys by trust value. The card looks them up without a fallback, so a new trust value
 * needs an entry here.
 */
const badges = {
  tolva_pick: 'Выбор Tolva',
  verified: 'Проверенный автор',
  new: 'vault87.badge_new',
};

/** A bot in the public showcase. */
export function ListingCard(props: ListingCardProps) {
  const { listing: catalogListing, onOpen, expanded = false, onWithdrawn } = props;
  const { t, language } = useI18n();
  // Links the article to its heading for screen readers. Many cards can be on the page together,
  // so a fixed id would clash.
  const id = useId();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the texts depend on the language
  const listing = useMemo(() => localizeListing(catalogListing), [catalogListing, language]);
  // The demo can also lead to the access form: `DemoChat` gets a callback that sets the mode to
  // `request`.
  const [mode, setMode] = useState<Mode>('actions');
  const { title, trust } = listing;
  // On its own page the bot's name is the main heading. In the list it ranks below the headings of
  // the page around it.
  const Heading = expanded ? 'h1' : 'h3';
  const back = () => setMode('actions');
  // The public page has no session, so owners see their listings like any visitor.
  const isMine = useOptionalWorkspace() !== null && listing.isMine;
  // `withdrawListing` shows the outcome itself and resolves to false on failure, so the parent is
  // told just after a success and otherwise the card stays as it is.
  const withdraw = async () => {
    if (await withdrawListing(listing.slug)) onWithdrawn?.();
  };
  // The menu has a single entry that depends on the owner: withdrawing acts immediately, while
  // reporting opens a form inside the card.
  const menuItem = isMine
    ? { label: t('Убрать с Витрины'), testId: 'withdraw', onClick: () => void withdraw() }
    : { label: t('Пожаловаться'), testId: 'report', onClick: () => setMode('report') };
  return (
    <article
      className={expanded ? 'r19-v2-card is-expanded' : 'r19-v2-card'}
      aria-labelledby={id}
      data-r19-listing={listing.slug}
    >
      <div className="r19-v2-cover">
        <ListingCover listing={listing} />
        <span className="r19-v2-badge" data-r19-badge={trust}>
          {t(badges[trust])}
        </span>
        <MoreMenu label={t('r20a.more')} items={[menuItem]} testId={listing.slug} />
      </div>
      <div className="r19-v2-body">
        <header>
          <Heading id={id} className="r19-v2-name">
            {onOpen && !expanded ? (
              <button type="button" className="r19-v2-title" onClick={onOpen}>
                {title}
              </button>
            ) : (
              title
            )}
          </Heading>
          <ListingAuthor listing={listing} />
        </header>
        {listing.status && <p className="r19-v2-status">{listing.status}</p>}
        <p>{listing.tagline}</p>
        <ListingExamples listing={listing} expanded={expanded} />
        <RightsChips listing={listing} />
        <ListingPrice listing={listing} />
        {mode === 'actions' && (
          <ListingActions listing={listing} canRequestAccess={!isMine} onChoose={setMode} />
        )}
        {mode === 'demo' && (
          <DemoChat listing={listing} onRequestAccess={() => setMode('request')} onClose={back} />
        )}
        {mode === 'request' && <RequestAccessForm listing={listing} onDone={back} />}
        {mode === 'report' && <ReportListingForm listing={listing} onDone={back} />}
      </div>
    </article>
  );
}

/**
 * The label is translated with an empty name and trimmed, which leaves "Автор:", so that the name
 * can stand in its own bold element. This relies on translations that put the name last. A listing
 * without an author shows no line at all.
 */
function ListingAuthor({ listing }: { listing: Listing }) {
  const { t } = useI18n();
  if (!listing.author) return null;
  return (
    <p className="r19-v2-author">
      {t('Автор: {value0}', { value0: '' }).trim()} <strong>{listing.author}</strong>
      {listing.trust !== 'new' && (
        <>
          {' · '}
          <Check size={14} aria-hidden="true" /> {t('Проверен')}
        </>
      )}
    </p>
  );
}

function ListingExamples({ listing, expanded }: { listing: Listing; expanded: boolean }) {
  const { t } = useI18n();
  const featured = listing.featured ? [listing.featured] : [];
  // A card in the list shows the featured example at most. The expanded card shows the whole list
  // of examples, but falls back to the featured one if that list is empty: 3 examples give those
  // 3, and 0 examples with a featured one give 1. Entries with neither prompt nor answer are
  // dropped afterwards.
  const all = expanded && listing.examples.length > 0 ? listing.examples : featured;
  return all
    .filter(({ prompt, answer }) => prompt || answer)
    .map(({ prompt, answer }) => (
      <blockquote key={prompt + answer} className="r19-v2-example">
        <p>
          {t('Пример')} · {prompt}
        </p>
        {answer && <p>{answer}</p>}
      </blockquote>
    ));
}

/**
 * Maps the icon names that `listingRightsChips` puts on its chips to components.
 */
const chipIcons = { eye: Eye, lock: Lock, laptop: Laptop, chat: MessageCircle };

function ListingBadgeIcon({ icon }: Pick<RightsChip, 'icon'>): ReactNode {
  // The icon of a chip is optional. Without one this value is falsy, and React renders nothing for
  // it.
  const Icon = icon && chipIcons[icon];
  return Icon && <Icon size={13} strokeWidth={2} aria-hidden="true" />;
}

function RightsChips({ listing }: { listing: Listing }) {
  const chips = listingRightsChips(listing);
  // Avoids an empty list element, which would still take part in the layout and be announced by
  // some screen readers.
  if (chips.length === 0) return null;
  return (
    <ul className="r19-v2-chips">
      {chips.map(({ text, tone, icon }) => (
        <li key={text} data-r19-chip-tone={tone}>
          <ListingBadgeIcon icon={icon} />
          {text}
        </li>
      ))}
    </ul>
  );
}

interface ListingActionsProps {
  listing: Listing;
  canRequestAccess: boolean;
  /**
   * Receives the card's `setMode`, so a button replaces this row with the component it names.
   */
  onChoose: (mode: Mode) => void;
}

/**
 * The two buttons are independent: a demo can be offered without access requests, as on the user's
 * own listing, and a bot without a demo can still be requested.
 */
function ListingActions({ listing, canRequestAccess, onChoose }: ListingActionsProps) {
  const { t } = useI18n();
  const { hasDemo, demoMessages } = listing;
  return (
    <div className="r19-v2-actions r19-v2-choice">
      {hasDemo && (
        <Button size="sm" data-r19-try="" onClick={() => onChoose('demo')}>
          {t('Попробовать бесплатно')}
          <small>· {t('{value0} сообщения', { value0: demoMessages })}</small>
        </Button>
      )}
      {canRequestAccess && (
        <Button variant="ghost" size="sm" data-r19-request="" onClick={() => onChoose('request')}>
          {t('Запросить доступ')}
        </Button>
      )}
    </div>
  );
}

/**
 * The link to the author's website belongs to the price and is left out if there is no price. The
 * payment note is shown in either case: the author's own words as they are, or else the translated
 * default.
 */
function ListingPrice({ listing }: { listing: Listing }) {
  const { t } = useI18n();
  const { price, website, paymentNote } = listing;
  const defaultNote = 'Оплата напрямую автору · Tolva предоставляет инфраструктуру доступа';
  return (
    <div className="r19-v2-price">
      {price && (
        <p>
          {price}
          {website && (
            <>
              {' · '}
              <a href={website} target="_blank" rel="noopener noreferrer">
                {t('Сайт автора')} <ExternalLink size={13} aria-hidden="true" />
              </a>
            </>
          )}
        </p>
      )}
      <p data-r19-pay-note="">{paymentNote || t(defaultNote)}</p>
    </div>
  );
}

/** Removes one of the user's own bots from the showcase. Resolves to whether it succeeded. */
async function withdrawListing(slug: string): Promise<boolean> {
  // Each failure of the request ends as a toast and `false`, so callers check the result instead
  // of catching. The texts come from `translate`, because hooks cannot be used outside a
  // component.
  try {
    await SharingApi.withdrawListing(slug);
    showSharingToast(translate('Бот убран с Витрины'));
    return true;
  } catch (failure) {
    showSharingToast(sharingErrorInfo(failure).text);
    return false;
  }
}
