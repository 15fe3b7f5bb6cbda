import { useI18n } from '../../i18n/I18nProvider';
import { keysHere } from '../../shell/device/keysHere';
import { FormError } from '../../shell/kit/FormError';
import { Row } from '../../shell/kit/Row';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { Look } from './askEngine';
import type { SearchEntry } from './entries';
import { localSearchResults } from './localResults';
import { openEntry } from './openEntry';
import { PutAwayNote } from './PutAwayNote';
import { resultTypeLabel, SearchResultIcon } from './SearchRow';
import { SearchSnippet } from './SearchSnippet';
import { useEngineHits } from './useEngineHits';
import { useOpening } from './useOpening';
import './FoundElsewhere.css';

const MOST = 12;
const mostPlaces = 4;
/** Fewer letters stand in the names of half the settings. */
const fewestLetters = 3;

interface FoundElsewhereProps {
  query: string;
  /** The list shows bots that were found, and nobody needs more than a place to go to. */
  hasBots: boolean;
  /** Leaves the list of bots, for what was found. */
  onClose: () => void;
}

const findPlaces = (query: string): SearchEntry[] =>
  query.trim().length < fewestLetters
    ? []
    : localSearchResults({ bots: [], selection: null }, query, 'settings', null).slice(
        0,
        mostPlaces,
      );

/** What the search in the list of bots finds beside them: places and settings by their names, and where
 * there is no such bot, words in chats and notes. */
export const FoundElsewhere = (props: FoundElsewhereProps) => (
  // Nothing that was said of other words counts for these.
  <Found key={props.query} {...props} />
);

function Found({ query, hasBots, onClose }: FoundElsewhereProps) {
  const { t } = useI18n();
  const { engine, ways } = useWorkspace();
  const places = findPlaces(query);
  const look: Look = { query: hasBots ? '' : query, filter: 'all', scope: null };
  const { state, hits, error } = useEngineHits(engine, look).engineHits;
  const { openingId, openError, putAway, open } = useOpening({
    onClose,
    onSelect: (entry) => openEntry(engine, entry),
    onOpenSetting: (tab) => {
      onClose();
      ways.onOpenSettings(tab);
    },
  });
  const show = (entry: SearchEntry) => void open(entry, async () => {});
  return (
    <>
      {places.map((entry) => (
        <Row
          key={entry.id}
          className="r18-row"
          press={{ onClick: () => show(entry) }}
          mark={<SearchResultIcon result={entry} />}
          title={<strong>{t(entry.title)}</strong>}
          note={entry.snippet && keysHere(t(entry.snippet))}
        />
      ))}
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
      {!hasBots && places.length + hits.length === 0 && (
        <p className="r18-home__empty" role="status">
          {state === 'error' && error}
          {state === 'ready' && t('Ничего не найдено')}
          {(state === 'idle' || state === 'loading') && t('Ищем в сообщениях…')}
        </p>
      )}
    </>
  );
}
