/*
 * Opens an export in a worker and returns a session whose methods call the same worker until
 * `close` ends it. If the preview came from the engine, `commit` and `sync` try the engine first
 * and use the browser when the worker returns null. Both then update the ledger, which this module
 * reads and stores for the worker.
 */
import { loadAllTexts } from '../../i18n/loadTexts';
import { listConnectorEntries } from './connectorEntries';
import { readLedger, readStoredText, storeText, writeLedger } from './ledgerStore';
import { savePendingHistory } from './pendingHistory';
import { startImportWorker } from './startImportWorker';
import type { CreatedBot, ImportInput, ImportSession } from './types';

/** The first part of the storage key. The user's account and the target account follow. */
const CLOUD_SENT_PREFIX = 'tolva.migration.cloud.v1:';

/**
 * Reads an export and lets the engine review it. A worker does this, because a large export would
 * block the page.
 */
export async function openImport({
  file,
  text,
  platform,
  scope,
  onProgress = () => {},
  signal,
}: ImportInput): Promise<ImportSession> {
  await loadAllTexts();
  const worker = await startImportWorker(onProgress);
  const close = () => worker.end();
  signal?.addEventListener('abort', close, { once: true });
  // A signal that was aborted earlier does not fire the event again, so the listener alone would
  // miss it.
  if (signal?.aborted) close();

  const updateLedger = async (bots?: CreatedBot[], disabled?: ReadonlySet<string>) => {
    // The ledger is read anew for each update, so a later `sync` builds on what `commit` has
    // stored.
    const { counts, ledger } = await worker.call('record', readLedger(scope), bots, disabled);
    writeLedger(scope, ledger);
    return counts;
  };
  const source = {
    file,
    text,
    platform,
    ledger: readLedger(scope),
    catalogue: listConnectorEntries(),
  };
  const opened = await worker.call('open', source).catch((error) => {
    close();
    throw error;
  });
  const { document, via } = opened;
  return {
    document,
    via,
    async commit(disabled, importTeam) {
      const sent = via === 'server' ? await worker.call('send', disabled) : null;
      // Null means that the browser has to do the import. An error leaves `commit` before
      // `importTeam` could create the bots again.
      if (sent) {
        await updateLedger(sent.bots, disabled);
        return { ...sent, via: 'server' };
      }
      const { document: team, saved, skipped } = await worker.call('pack', disabled);
      const { bots } = await importTeam(team);
      // The chats can be packed only now, because they need the ids of the created bots.
      const isHistoryKept = await savePendingHistory(await worker.call('packHistory', bots));
      return {
        isHistoryKept,
        bots,
        passport_saved: saved,
        passport_skipped: skipped,
        archive: await updateLedger(bots, disabled),
        redaction_report: document.redaction_report,
        via: 'browser',
      };
    },
    async sync(known) {
      const sent = via === 'server' ? await worker.call('sync', known) : null;
      const counts = await updateLedger();
      if (!sent && known?.bot_id) {
        const bot = { id: known.bot_id, name: known.bot_name };
        await savePendingHistory(await worker.call('packHistory', [bot]));
      }
      return sent ? { ...sent, via: 'server' } : { ...counts, via: 'browser' };
    },
    estimateCloudBytes: (...choice) => worker.call('estimateCloud', ...choice),
    prepareCloud: (...choice) => worker.call('prepareCloud', ...choice),
    async sendCloud(agentId, choice, target) {
      const key = `${CLOUD_SENT_PREFIX}${scope}:${target.account_id}`;
      // The text stored after the last transfer to this account is passed along. It is replaced
      // only after a successful transfer.
      const sent = await worker.call('sendCloud', readStoredText(key), agentId, choice, target);
      if (!sent) return null;
      storeText(key, sent.known);
      return sent.receipt;
    },
    close,
  };
}
