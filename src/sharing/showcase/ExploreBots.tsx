/*
 * Shows the showcase in a sheet and switches between the list and the page of one bot. `request`
 * decides which of the two is visible: clicks emit a `tolva:r19` event instead of setting a local
 * view. Local state holds what the request does not carry, such as the listing that was clicked
 * and the title that the page reports.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import { emitPageEvent, type SharingViewRequest } from '../../engine/pageEvents';
import type { CatalogListing } from '../../engine/records/listing';
import { useI18n } from '../../i18n/I18nProvider';
import { SheetLayer } from '../../shell/kit/SheetLayer';
import { SheetTopBar } from '../../shell/kit/SheetTopBar';
import { ToolButton } from '../../shell/kit/ToolButton';
import { useBack } from '../../shell/kit/useBack';
import { ListingPage } from './ListingPage';
import { ShowcaseList } from './ShowcaseList';
import './ExploreBots.css';

interface ExploreBotsProps {
  request: SharingViewRequest;
  onClose: () => void;
}

const showList = () => emitPageEvent('tolva:r19', { view: 'explore' });

/** The showcase inside the workspace: a list of bots and a page for each. */
export function ExploreBots({ request, onClose }: ExploreBotsProps) {
  const { t } = useI18n();
  const slug = request.view === 'bot' ? request.slug : undefined;
  const [opened, setOpened] = useState<CatalogListing | null>(null);
  const [botTitle, setBotTitle] = useState('');
  // The list stays mounted behind the page of a bot, so that it keeps its search.
  const [isListMounted, setIsListMounted] = useState(!slug);
  // Setting state during rendering makes React render again at once, and the condition is then
  // false, so this cannot loop. If the sheet opens directly on a bot, the list is not mounted
  // until the user goes to it.
  if (!slug && !isListMounted) setIsListMounted(true);
  /** A new key mounts the list again, which reloads it. */
  const [listKey, setListKey] = useState(0);
  const handleWithdrawn = () => {
    setListKey(listKey + 1);
    showList();
  };

  const open = (next: string, listing: CatalogListing) => {
    setOpened(listing);
    // Drops the title of the bot opened before, so the bar shows the general title until the new
    // page reports its own.
    setBotTitle('');
    emitPageEvent('tolva:r19', { view: 'bot', slug: next });
  };
  const create = (task: string) => {
    onClose();
    emitPageEvent('tolva:r19-create', { task });
  };
  useBack(slug ? showList : null);
  // `botTitle` is still set after going back to the list, so `slug` has to be checked as well.
  const title = (slug && botTitle) || t('Витрина ботов');
  return (
    <SheetLayer
      label={title}
      className="r19-layer r19-layer--showcase"
      testId={slug ? 'r19-bot' : 'r19-explore'}
      onClose={onClose}
    >
      <SheetTopBar
        title={title}
        onClose={onClose}
        onBack={slug ? showList : undefined}
        right={
          slug && (
            <ToolButton className="r18-round" icon={X} label={t('Закрыть')} onClick={onClose} />
          )
        }
      />
      {slug && (
        <ListingPage
          slug={slug}
          known={opened}
          onTitle={setBotTitle}
          onList={showList}
          onWithdrawn={handleWithdrawn}
        />
      )}
      {isListMounted && (
        <div hidden={slug !== undefined}>
          <ShowcaseList key={listKey} onOpenListing={open} onCreateBot={create} />
        </div>
      )}
    </SheetLayer>
  );
}
