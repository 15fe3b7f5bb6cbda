/*
 * Searches the engine for the query across all bots and lists the first hits as rows. A click
 * hands the entry to `useOpening`, whose state comes back into the view: a busy row, an error, or
 * a note for an archived chat. The note's button opens the same entry once more.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { FormError } from '../../shell/kit/FormError';
import { Row } from '../../shell/kit/Row';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { Look } from './askEngine';
import type { SearchEntry } from './entries';
import { openEntry } from './openEntry';
import { PutAwayNote } from './PutAwayNote';
import { resultTypeLabel, SearchResultIcon } from './SearchRow';
import { SearchSnippet } from './SearchSnippet';
import { useEngineHits } from './useEngineHits';
import { useOpening } from './useOpening';
import './FoundInMessages.css';

const MOST = 12;

interface FoundInMessagesProps {
  query: string;
  /** Leaves the list of bots, for what was found. */
  onClose: () => void;
}

/** Looks into the chats and notes by itself where no bot was found. */
export const FoundInMessages = (props: FoundInMessagesProps) => (
  // Nothing that was said of other words counts for these.
  <Found key={props.query} {...props} />
);

/**
 * The key on the query mounts this component anew for each text, which drops the opening error and
 * the archived entry of the previous one.
 */
function Found({ query, onClose }: FoundInMessagesProps) {
  const { t } = useI18n();
  const { engine, ways } = useWorkspace();
  const look: Look = { query, filter: 'all', scope: null };
  const { state, hits, error } = useEngineHits(engine, look).engineHits;
  const { openingId, openError, putAway, open } = useOpening({
    onClose,
    onSelect: (entry) => openEntry(engine, entry),
    // Leaves the list first and then opens the settings tab.
    onOpenSetting: (tab) => {
      onClose();
      ways.onOpenSettings(tab);
    },
  });
  // The second argument is the action for loading more results. This list has no such row, so it
  // does nothing.
  const show = (entry: SearchEntry) => void open(entry, async () => {});
  // The status line needs an empty list. `idle` counts as still searching, so "nothing found"
  // appears only once the engine has answered.
  return (
    <>
      {hits.slice(0, MOST).map((entry) => (
        <Row
          key={entry.id}
          className="r18-row found-text"
          press={{ onClick: () => show(entry) }}
          isBusy={entry.id === openingId}
          mark={<SearchResultIcon result={entry} />}
          title={<strong>{entry.title}</strong>}
          note={<SearchSnippet snippet={entry.snippet} />}
          facts={[entry.botName, resultTypeLabel(entry)].filter(Boolean).join(' · ')}
        />
      ))}
      {putAway && <PutAwayNote isOpening={openingId !== null} onOpen={() => show(putAway)} />}
      {openError && <FormError>{openError}</FormError>}
      {hits.length === 0 && (
        <p className="r18-home__empty" role="status">
          {state === 'error' && error}
          {state === 'ready' && t('Ничего не найдено')}
          {(state === 'idle' || state === 'loading') && t('Ищем в сообщениях…')}
        </p>
      )}
    </>
  );
}
