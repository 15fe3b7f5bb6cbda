import { loadAllTexts } from '../../i18n/loadTexts';
import { connectorEntries } from './connectorEntries';
import { keepHistory } from './keptHistory';
import { keep, readKept, readLedger, writeLedger } from './ledgerStore';
import { startWork } from './startWork';
import type { CreatedBot, ImportInput, ImportSession } from './types';

/** Followed by the scope and the account that messages were sent to. */
const CLOUD_SENT_PREFIX = 'tolva.migration.cloud.v1:';

/** Reads what the user hands over and lets the engine review it. All of it happens beside the page,
 * which would otherwise stand still for a long export. */
export async function openImport({
  file,
  text,
  platform,
  scope,
  onProgress = () => {},
  signal,
}: ImportInput): Promise<ImportSession> {
  await loadAllTexts();
  const work = await startWork(onProgress);
  const close = () => work.end();
  signal?.addEventListener('abort', close, { once: true });
  if (signal?.aborted) close();

  const record = async (bots?: CreatedBot[], disabled?: ReadonlySet<string>) => {
    const { counts, ledger } = await work.call('record', readLedger(scope), bots, disabled);
    writeLedger(scope, ledger);
    return counts;
  };
  const source = { file, text, platform, ledger: readLedger(scope), catalogue: connectorEntries() };
  const opened = await work.call('open', source).catch((error) => {
    close();
    throw error;
  });
  const { document, via } = opened;
  return {
    document,
    via,
    async commit(disabled, importTeam) {
      const sent = via === 'server' ? await work.call('send', disabled) : null;
      if (sent) {
        await record(sent.bots, disabled);
        return { ...sent, via: 'server' };
      }
      const { document: team, saved, skipped } = await work.call('pack', disabled);
      const { bots } = await importTeam(team);
      const isHistoryKept = await keepHistory(await work.call('packHistory', bots));
      return {
        isHistoryKept,
        bots,
        passport_saved: saved,
        passport_skipped: skipped,
        archive: await record(bots, disabled),
        redaction_report: document.redaction_report,
        via: 'browser',
      };
    },
    async sync(known) {
      const sent = via === 'server' ? await work.call('sync', known) : null;
      const counts = await record();
      if (!sent && known?.bot_id) {
        const bot = { id: known.bot_id, name: known.bot_name };
        await keepHistory(await work.call('packHistory', [bot]));
      }
      return sent ? { ...sent, via: 'server' } : { ...counts, via: 'browser' };
    },
    estimateCloudBytes: (...choice) => work.call('estimateCloud', ...choice),
    prepareCloud: (...choice) => work.call('prepareCloud', ...choice),
    async sendCloud(agentId, choice, target) {
      const key = `${CLOUD_SENT_PREFIX}${scope}:${target.account_id}`;
      const sent = await work.call('sendCloud', readKept(key), agentId, choice, target);
      if (!sent) return null;
      keep(key, sent.known);
      return sent.receipt;
    },
    close,
  };
}
