import type { ArchiveCounts } from '../../engine/migration/ledger';
import {
  type ImportedConnection,
  isMigrationDocument,
  type MigrationDocument,
} from '../../engine/migration/migrationDocument';
import { readMigrationDocument } from '../../engine/migration/readDocument';
import { redactMigrationDocument, stripUrlSecrets } from '../../engine/migration/redaction';
import { translate } from '../../i18n/translate';
import type { ReviewDocument } from '../service/types';
import { kovaDemoDiscovery } from './demoTeam';
import { folderField, KovaLocalUnavailable, MigrationError, postKovaLocal } from './kovaFetch';
import {
  KOVA_CUTOVER_STATUS_NONE,
  type KovaCutoverStatus,
  type KovaDiscovery,
  normalizeCutoverStatus,
  normalizeKovaDiscovery,
  normalizeShadowCutover,
  readCount,
  readCounts,
  readId,
  type ShadowCutover,
} from './kovaRecords';
import type { KovaSelection } from './kovaSelection';

/**
 * If the engine cannot import from Kova, replaces its error with a text that says where the
 * import works.
 */
async function requireLocalEngine<Answer>(request: Promise<Answer>): Promise<Answer> {
  try {
    return await request;
  } catch (error) {
    if (!(error instanceof KovaLocalUnavailable)) throw error;
    throw new MigrationError(translate('mig.kv_need_local'));
  }
}

const postChange = (path: string, body: object) =>
  requireLocalEngine(postKovaLocal(path, body, { isWriting: true }));

/**
 * Finds the bots in the data folder of Kova, the predecessor of Tolva. Returns sample bots if the
 * engine cannot read that folder.
 */
export async function discoverKovaBots(sourceDir?: string): Promise<KovaDiscovery> {
  try {
    const response = await postKovaLocal('/openkova/discover', folderField(sourceDir));
    return normalizeKovaDiscovery(response);
  } catch (error) {
    if (error instanceof KovaLocalUnavailable) return kovaDemoDiscovery();
    throw error;
  }
}

/**
 * Removes secrets from a connection. The user has to sign in to the service again after the
 * import.
 */
const removeSignIn = ({ mcp_url, ...connection }: ImportedConnection): ImportedConnection => ({
  ...connection,
  ...(mcp_url && { mcp_url: stripUrlSecrets(mcp_url) }),
  auth_status: 'requires_reconnect_in_target',
});

/** Removes the chat messages, which stay in the engine. The page only shows their number. */
function toReview(document: MigrationDocument): ReviewDocument {
  const agents = document.agents.map((agent) => ({
    ...agent,
    connections: agent.connections.map(removeSignIn),
    archive_threads: agent.archive_threads.map(({ messages, ...thread }) => ({
      ...thread,
      message_count: Array.isArray(messages) ? messages.length : 0,
    })),
  }));
  return { ...document, agents };
}

export interface KovaImportOptions {
  sourceDir: string;
  selection: KovaSelection;
  includeTeamMemory: boolean;
  includeDailyLogs: boolean;
}

/** Returns what an import would create, without creating it. */
export async function previewKovaImport(options: KovaImportOptions): Promise<ReviewDocument> {
  const body = {
    source: 'openkova_local',
    ...folderField(options.sourceDir),
    selection: options.selection,
    include_team_memory: options.includeTeamMemory,
    include_daily_logs: options.includeDailyLogs,
  };
  const headers = { prefer: 'return=minimal' };
  const response: unknown = await requireLocalEngine(postKovaLocal('/preview', body, { headers }));
  const document =
    isMigrationDocument(response) && readMigrationDocument(redactMigrationDocument(response));
  if (!document) throw new MigrationError(translate('mig.err_server'));
  return toReview(document);
}

export interface KovaApplyResult {
  bot_id: string;
  archive: ArchiveCounts;
  /** Number of chats that could not be read because their files are damaged or too large. */
  unreadable_chats: number;
  passport_saved: number;
  shadow_cutover?: ShadowCutover;
}

interface ApplyOptions {
  migrationId: string;
  targetBotId: string;
  sourceAgentId: string;
  toggles: Record<string, boolean>;
}

export async function applyKovaImport(options: ApplyOptions): Promise<KovaApplyResult> {
  const response = await postChange('/apply', {
    migration_id: options.migrationId,
    target_bot_id: options.targetBotId,
    source_agent_id: options.sourceAgentId,
    passport_toggles: options.toggles,
  });
  return {
    bot_id: readId(response.bot_id) || options.targetBotId,
    archive: readCounts(response.archive),
    unreadable_chats: readCount(response.unreadable_chats),
    passport_saved: readCount(response.passport_saved),
    shadow_cutover: normalizeShadowCutover(response.shadow_cutover),
  };
}

/** The ids of an imported bot in Tolva and in Kova. */
export interface MovedPair {
  botId: string;
  sourceBotId: string;
  sourceDir?: string;
}

/** Imports new messages. Messages that were already imported are not added again. */
export async function syncKovaIncremental({ botId, sourceBotId, sourceDir }: MovedPair) {
  const response = await postChange('/sync-incremental', {
    bot_id: botId,
    source_platform: 'openkova_local',
    source_bot_id: sourceBotId,
    ...folderField(sourceDir),
  });
  return {
    archive: readCounts(response.archive),
    shadow_cutover: normalizeShadowCutover(response.shadow_cutover),
  };
}

/**
 * True if the engine has reported that it cannot check the schedules in Kova. It is not asked
 * again until the page reloads.
 */
let isStatusUnsupported = false;

export async function readKovaCutoverStatus(sourceDir?: string): Promise<KovaCutoverStatus> {
  if (isStatusUnsupported) return KOVA_CUTOVER_STATUS_NONE;
  try {
    const response = await postKovaLocal('/openkova/cutover-status', folderField(sourceDir));
    return normalizeCutoverStatus(response);
  } catch (error) {
    isStatusUnsupported ||= error instanceof KovaLocalUnavailable;
    return KOVA_CUTOVER_STATUS_NONE;
  }
}

export interface KovaActivationResult {
  shadow_cutover?: ShadowCutover;
  activated_count: number;
  kept_paused_count: number;
  warnings_count: number;
}

const countItems = (value: unknown) => (Array.isArray(value) ? value.length : 0);

const readActivation = (response: Record<string, unknown>): KovaActivationResult => ({
  shadow_cutover: normalizeShadowCutover(response.shadow_cutover),
  activated_count: countItems(response.activated_routines),
  kept_paused_count:
    countItems(response.kept_paused_routines) || readCount(response.kept_paused_routines),
  warnings_count: countItems(response.warnings),
});

/**
 * Activates the bot's schedules in Tolva, after the user has confirmed that they are paused in
 * Kova.
 */
export async function activateKovaShadow({
  botId,
  sourceDir,
  confirmed,
}: Omit<MovedPair, 'sourceBotId'> & { confirmed: boolean }): Promise<KovaActivationResult> {
  if (!confirmed) {
    throw new MigrationError(translate('mig.kv_err_confirm'), 400, 'CONFIRMATION_REQUIRED');
  }
  const body = { bot_id: botId, confirmed_source_paused: true, mode: 'exclusive' };
  return readActivation(
    await postChange('/shadow-activate', { ...body, ...folderField(sourceDir) }),
  );
}

/** Activates the bot's schedules in Tolva while they also keep running in Kova. */
export async function activateKovaParallel({
  botId,
  sourceDir,
}: Omit<MovedPair, 'sourceBotId'>): Promise<KovaActivationResult> {
  const body = {
    bot_id: botId,
    mode: 'parallel_both',
    allow_parallel: true,
    confirmed_source_paused: false,
    ...folderField(sourceDir),
  };
  try {
    const result = readActivation(await postChange('/shadow-activate', body));
    const { shadow_cutover: cutover } = result;
    return { ...result, shadow_cutover: cutover && { ...cutover, mode: 'parallel_both' } };
  } catch (error) {
    // Only old engines, which do not know the parallel mode, ask for this confirmation.
    if (!(error instanceof MigrationError) || error.code !== 'CONFIRMATION_REQUIRED') throw error;
    throw new MigrationError(translate('mig86.err_update_engine'), 400, error.code);
  }
}
