/*
 * Lists the bots that already have a Tolva counterpart and offers syncing, pause commands and the
 * password transfer. `loadMovedBots` turns the search into one of three states, and the view is
 * drawn from that state. Stage changes reported by a row are kept in `overrides` and laid over the
 * loaded bots, so the groups for the pause commands follow at once without a reload. Syncing all
 * bots runs through `useSyncAll`, while a row syncs only its own bot.
 */
import { RefreshCw } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useQuery } from '../../shell/kit/useQuery';
import { CopyCommandBox } from './CopyCommandBox';
import { type CutoverOverride, centreBotStatus, pauseCommandText } from './cutover';
import { discoverKovaBots, syncKovaIncremental } from './kovaClient';
import { MigrationError, NOT_ALLOWED } from './kovaFetch';
import type { KovaBot } from './kovaRecords';
import { MovedBotRow } from './MovedBotRow';
import { useSyncAll } from './useSyncAll';
import { VaultTransferEntryCard } from './VaultTransfer';
import './KovaSyncCentre.css';

type Listing =
  | { state: 'demo' }
  /**
   * `reason` explains the error and may be empty. `lookedIn` contains the folders in which the
   * engine has searched for Kova.
   */
  | { state: 'error'; reason: string; lookedIn: string[] }
  | { state: 'ready'; bots: KovaBot[] };

/**
 * The text itself is passed to `translate`, so it acts as the lookup key and has to match the
 * translations exactly.
 */
const folderNotFoundText =
  'На этом компьютере не нашлось папки Ковы. Если она лежит в необычном месте, выбери Кову на вкладке «Платформы» и укажи папку.';

async function loadMovedBots(): Promise<Listing> {
  try {
    const { via, bots } = await discoverKovaBots();
    if (via === 'demo') return { state: 'demo' };
    // An empty id counts as not imported, so later code can rely on each listed bot having a Tolva
    // id.
    return { state: 'ready', bots: bots.filter((bot) => bot.already_imported_bot_id) };
  } catch (error) {
    // Only errors of the migration client become a state with details. Anything else reaches
    // `useQuery` and shows the general message with the retry button.
    if (!(error instanceof MigrationError)) throw error;
    const { code, message, lookedIn } = error;
    // Explains just the two cases the user can act on: a missing folder and a device without the
    // right to do this. Other codes give an empty reason, and the view then omits that paragraph.
    const reason =
      code === 'SOURCE_NOT_FOUND'
        ? translate(folderNotFoundText)
        : code === NOT_ALLOWED
          ? message
          : '';
    return { state: 'error', reason, lookedIn };
  }
}

/**
 * The fallback to an empty string satisfies the optional type; bots from `loadMovedBots` have the
 * id.
 */
const toBotPair = ({ id, already_imported_bot_id = '' }: KovaBot) => ({
  botId: already_imported_bot_id,
  sourceBotId: id,
});

/**
 * Keyed by the id of the bot in Kova, not by its id in Tolva.
 */
type Overrides = Record<string, CutoverOverride>;

/**
 * Groups the bots with paused schedules by department. Leaves out bots that the command of the
 * department cannot name.
 */
function groupPausedBots(bots: readonly KovaBot[], overrides: Overrides): Map<string, KovaBot[]> {
  const groups = new Map<string, KovaBot[]>();
  for (const bot of bots) {
    // The override comes from an action in this view and is newer than the loaded bot, so the
    // status has to take both into account.
    const isPaused = centreBotStatus(bot, overrides[bot.id]).kind === 'paused';
    // Testing the command with one id alone shows whether that bot can be named. Without this
    // check the list of names beside the command could include bots that it does not pause. A
    // department whose bots are all skipped gets no entry.
    if (!bot.section || !isPaused || !pauseCommandText([bot.id])) continue;
    // The map keeps departments in the order in which their first bot appears, and bots in list
    // order.
    groups.set(bot.section, [...(groups.get(bot.section) ?? []), bot]);
  }
  return groups;
}

/**
 * Lists all bots that were imported from Kova, the predecessor of Tolva. The user can import
 * their new messages and move their schedules.
 */
export function KovaSyncCentre() {
  const { t } = useI18n();
  const { answer, error, isLoading, reload } = useQuery('moved bots', loadMovedBots);
  const [overrides, setOverrides] = useState<Overrides>({});
  // Holds one id, so opening a row closes the one opened before. The empty string means that no
  // row is open.
  const [openId, setOpenId] = useState('');
  const { run, syncAll } = useSyncAll();
  // Hides an earlier answer during a reload or after an error, so old bots are not shown beside
  // the loading or error text.
  const listing = isLoading || error ? null : answer;
  const failure = listing?.state === 'error' ? listing : null;
  // Without the memo, each render outside the ready state would create a new empty array.
  const bots = useMemo(() => (listing?.state === 'ready' ? listing.bots : []), [listing]);
  // The password card works with Tolva ids, unlike the rows and overrides.
  const moved = bots.map(({ already_imported_bot_id = '', name }) => ({
    id: already_imported_bot_id,
    name,
  }));
  // Falsy before the first run and during a run; afterwards it holds the finished run with its
  // totals.
  const result = run && !run.busy && run;

  // A complete sync reports how many messages were added, updated and unchanged. If one of three
  // bots fails, the text gives 2 of 3 instead of those sums. The password card appears once
  // loading ends, even after an error or with no bots, in which case it receives an empty list.
  return (
    <section
      className="seq86-centre"
      role="tabpanel"
      aria-label={t('mig86.centre_title')}
      data-seq86-centre={isLoading ? 'loading' : (listing?.state ?? 'error')}
    >
      <header>
        <h3>{t('mig86.centre_title')}</h3>
        <p>{t('mig86.centre_lead')}</p>
      </header>
      {isLoading && <p role="status">{t('mig86.centre_loading')}</p>}
      {(error || failure) && (
        <>
          <p role="alert">{t('mig86.centre_error')}</p>
          {failure?.reason && <p>{failure.reason}</p>}
          {failure && failure.lookedIn.length > 0 && (
            <small>{t('Искали здесь: {value0}', { value0: failure.lookedIn.join(', ') })}</small>
          )}
          <Button size="sm" onClick={reload}>
            {t('mig86.retry')}
          </Button>
        </>
      )}
      {listing?.state === 'demo' && <p>{t('mig86.centre_demo')}</p>}
      {listing?.state === 'ready' && bots.length === 0 && <p>{t('mig86.centre_empty')}</p>}
      {bots.length > 0 && (
        <>
          <div className="seq86-centre__all">
            <Button disabled={run?.busy} onClick={() => syncAll(bots.map(toBotPair))}>
              {run?.busy ? <Spinner /> : <RefreshCw aria-hidden="true" />}
              {run?.busy
                ? t('mig86.sync_all_busy', { value0: run.done, value1: run.total })
                : t('mig86.sync_all')}
            </Button>
            {result && (
              <span role="status">
                {result.ok === result.total
                  ? t('mig86.sync_all_done', {
                      value0: result.sum.added,
                      value1: result.sum.updated,
                      value2: result.sum.unchanged,
                    })
                  : t('mig86.sync_all_partial', { value0: result.ok, value1: result.total })}
              </span>
            )}
          </div>
          {[...groupPausedBots(bots, overrides)].map(([section, group]) => (
            <CopyCommandBox
              key={section}
              text={pauseCommandText(group.map(({ id }) => id))}
              label={t('mig86.copy_dept', { value0: section })}
              testId={`dept:${section}`}
              names={group.map(({ name }) => name)}
            />
          ))}
          <ul className="rows">
            {bots.map((bot) => (
              <MovedBotRow
                key={bot.id}
                bot={bot}
                override={overrides[bot.id]}
                isOpen={bot.id === openId}
                onToggle={() => setOpenId(bot.id === openId ? '' : bot.id)}
                onStage={(change) => setOverrides((before) => ({ ...before, [bot.id]: change }))}
                onSync={async () => (await syncKovaIncremental(toBotPair(bot))).archive}
              />
            ))}
          </ul>
        </>
      )}
      {!isLoading && (
        <VaultTransferEntryCard tolvaBots={moved} localOnly={listing?.state === 'demo'} />
      )}
    </section>
  );
}
