import { type KeyboardEvent, useEffect, useLayoutEffect, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { FormError } from '../../shell/kit/FormError';
import { isComposingKey } from '../../shell/kit/isComposingKey';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { SearchEntry } from './entries';
import { rowsOf } from './joinResults';
import { openEntry } from './openEntry';
import { PutAwayNote } from './PutAwayNote';
import { SearchEmpty } from './SearchEmpty';
import { SearchField } from './SearchField';
import { SearchFilters } from './SearchFilters';
import { SearchFoot } from './SearchFoot';
import { SearchResults } from './SearchResults';
import { snippetOf } from './SearchRow';
import { SearchStatus } from './SearchStatus';
import { findKeyAction } from './searchKeys';
import { useLook } from './useLook';
import { type OpeningProps, useOpening } from './useOpening';
import { useResults } from './useResults';
import './GlobalSearch.css';

const optionId = (index: number) => `tolva-search-option-${index}`;

export function GlobalSearchModal(props: OpeningProps) {
  const { t } = useI18n();
  const { engine, navigation } = useWorkspace();
  const [active, setActive] = useState(0);
  const { openingId, openError, putAway, forget, ...opening } = useOpening(props);
  const { look, input, ...ways } = useLook(engine, navigation.get().searchText, () => {
    setActive(0);
    forget();
  });
  const { engineHits, sections, showMore } = useResults(engine, look);
  // With the matches marked as they are shown: the chat looks for them.
  const open = (entry: SearchEntry) =>
    void opening.open({ ...entry, snippet: snippetOf(entry, look.query) }, showMore);
  const rows = rowsOf(sections);
  const activeIndex = Math.min(active, Math.max(0, rows.length - 1));

  // In the same moment in which it appears, or the next letter would find no field.
  useLayoutEffect(() => input.current?.focus(), [input]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another search begins at its first row
  useEffect(() => {
    document.getElementById(optionId(activeIndex))?.scrollIntoView({ block: 'nearest' });
  }, [activeIndex, look]);

  const onKeyDown = (event: KeyboardEvent) => {
    if (isComposingKey(event.nativeEvent)) return;
    const action = findKeyAction(event, {
      sections,
      activeIndex,
      query: look.query,
      isScoped: look.scope !== null,
      isInInput: (event.target as Element).matches('input, [role="listbox"]'),
    });
    if (!action) return;
    event.preventDefault();
    if (action.do === 'open') open(action.entry);
    else if (action.do === 'choose') setActive(action.index);
    else if (action.do === 'enterBot') ways.enterBot(action.botId);
    else ways.leaveBot();
  };

  return (
    <AppModal
      title={t('Поиск')}
      className="tolva-search-modal tolva-search-modal--bot-first"
      onClose={props.onClose}
      onKeyDown={onKeyDown}
    >
      <SearchField
        look={look}
        input={input}
        activeId={rows.length > 0 ? optionId(activeIndex) : undefined}
        onType={ways.type}
        onLeaveBot={ways.leaveBot}
      />
      <SearchFilters filter={look.filter} onFilter={ways.filterBy} />
      <SearchStatus scope={look.scope} />
      <SearchResults
        {...{ sections, engineHits, look, activeIndex, openingId }}
        onOpen={open}
        onHover={setActive}
        onScope={ways.enterBot}
      />
      {rows.length === 0 && engineHits.state !== 'loading' && (
        <SearchEmpty isScoped={look.scope !== null} onReset={ways.reset} />
      )}
      {putAway && <PutAwayNote isOpening={openingId !== null} onOpen={() => open(putAway)} />}
      {openError && <FormError>{openError}</FormError>}
      <SearchFoot />
    </AppModal>
  );
}

/** One box that finds bots, then threads, then words in messages and notes. */
export function GlobalSearch({ onClose }: { onClose: () => void }) {
  const { engine, callbacks } = useWorkspace();
  return (
    <GlobalSearchModal
      onClose={onClose}
      onSelect={(entry) => openEntry(engine, entry)}
      onOpenSetting={(tab) => {
        onClose();
        callbacks.onOpenSettings(tab);
      }}
    />
  );
}
