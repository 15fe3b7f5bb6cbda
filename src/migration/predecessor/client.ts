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
} from './records';
import type { KovaSelection } from './selection';

/** Says where this works, instead of showing that the engine has no such way. */
async function needLocal<Answer>(asked: Promise<Answer>): Promise<Answer> {
  try {
    return await asked;
  } catch (error) {
    if (!(error instanceof KovaLocalUnavailable)) throw error;
    throw new MigrationError(translate('mig.kv_need_local'));
  }
}

const change = (path: string, body: object) =>
  needLocal(postKovaLocal(path, body, { isWriting: true }));

/** The bots in Kova's folder; an example where the engine cannot read it. */
export async function discoverKovaBots(sourceDir?: string): Promise<KovaDiscovery> {
  try {
    const answer = await postKovaLocal('/openkova/discover', folderField(sourceDir));
    return normalizeKovaDiscovery(answer);
  } catch (error) {
    if (error instanceof KovaLocalUnavailable) return kovaDemoDiscovery();
    throw error;
  }
}

/** Sign-ins never come over. */
const disconnect = ({ mcp_url, ...connection }: ImportedConnection): ImportedConnection => ({
  ...connection,
  ...(mcp_url && { mcp_url: stripUrlSecrets(mcp_url) }),
  auth_status: 'requires_reconnect_in_target',
});

/** The engine keeps the chats; the page only counts them. */
function toReview(document: MigrationDocument): ReviewDocument {
  const agents = document.agents.map((agent) => ({
    ...agent,
    connections: agent.connections.map(disconnect),
    archive_threads: agent.archive_threads.map(({ messages, ...thread }) => ({
      ...thread,
      message_count: Array.isArray(messages) ? messages.length : 0,
    })),
  }));
  return { ...document, agents };
}

export interface KovaWanted {
  sourceDir: string;
  selection: KovaSelection;
  includeTeamMemory: boolean;
  includeDailyLogs: boolean;
}

/** What would move. Nothing has happened yet. */
export async function previewKovaImport(wanted: KovaWanted): Promise<ReviewDocument> {
  const body = {
    source: 'openkova_local',
    ...folderField(wanted.sourceDir),
    selection: wanted.selection,
    include_team_memory: wanted.includeTeamMemory,
    include_daily_logs: wanted.includeDailyLogs,
  };
  const headers = { prefer: 'return=minimal' };
  const answer: unknown = await needLocal(postKovaLocal('/preview', body, { headers }));
  const document =
    isMigrationDocument(answer) && readMigrationDocument(redactMigrationDocument(answer));
  if (!document) throw new MigrationError(translate('mig.err_server'));
  return toReview(document);
}

export interface KovaApplyResult {
  bot_id: string;
  archive: ArchiveCounts;
  /** Chats whose files are damaged or too large. */
  unreadable_chats: number;
  passport_saved: number;
  shadow_cutover?: ShadowCutover;
}

interface Application {
  migrationId: string;
  targetBotId: string;
  sourceAgentId: string;
  toggles: Record<string, boolean>;
}

export async function applyKovaImport(wanted: Application): Promise<KovaApplyResult> {
  const answer = await change('/apply', {
    migration_id: wanted.migrationId,
    target_bot_id: wanted.targetBotId,
    source_agent_id: wanted.sourceAgentId,
    passport_toggles: wanted.toggles,
  });
  return {
    bot_id: readId(answer.bot_id) || wanted.targetBotId,
    archive: readCounts(answer.archive),
    unreadable_chats: readCount(answer.unreadable_chats),
    passport_saved: readCount(answer.passport_saved),
    shadow_cutover: normalizeShadowCutover(answer.shadow_cutover),
  };
}

/** A moved bot, on both sides. */
export interface MovedPair {
  botId: string;
  sourceBotId: string;
  sourceDir?: string;
}

/** Brings over what is new; doing it again adds nothing twice. */
export async function syncKovaIncremental({ botId, sourceBotId, sourceDir }: MovedPair) {
  const answer = await change('/sync-incremental', {
    bot_id: botId,
    source_platform: 'openkova_local',
    source_bot_id: sourceBotId,
    ...folderField(sourceDir),
  });
  return {
    archive: readCounts(answer.archive),
    shadow_cutover: normalizeShadowCutover(answer.shadow_cutover),
  };
}

/** The engine proved to have no such way; it is not asked again before the page loads anew. */
let isStatusMissing = false;

export async function readKovaCutoverStatus(sourceDir?: string): Promise<KovaCutoverStatus> {
  if (isStatusMissing) return KOVA_CUTOVER_STATUS_NONE;
  try {
    const answer = await postKovaLocal('/openkova/cutover-status', folderField(sourceDir));
    return normalizeCutoverStatus(answer);
  } catch (error) {
    isStatusMissing ||= error instanceof KovaLocalUnavailable;
    return KOVA_CUTOVER_STATUS_NONE;
  }
}

export interface KovaActivationResult {
  shadow_cutover?: ShadowCutover;
  activated_count: number;
  kept_paused_count: number;
  warnings_count: number;
}

const countIn = (value: unknown) => (Array.isArray(value) ? value.length : 0);

const readActivation = (answer: Record<string, unknown>): KovaActivationResult => ({
  shadow_cutover: normalizeShadowCutover(answer.shadow_cutover),
  activated_count: countIn(answer.activated_routines),
  kept_paused_count: countIn(answer.kept_paused_routines) || readCount(answer.kept_paused_routines),
  warnings_count: countIn(answer.warnings),
});

/** Lets the schedules run here, after the user has said that they stand still in Kova. */
export async function activateKovaShadow({
  botId,
  sourceDir,
  confirmed,
}: Omit<MovedPair, 'sourceBotId'> & { confirmed: boolean }): Promise<KovaActivationResult> {
  if (!confirmed) {
    throw new MigrationError(translate('mig.kv_err_confirm'), 400, 'CONFIRMATION_REQUIRED');
  }
  const body = { bot_id: botId, confirmed_source_paused: true, mode: 'exclusive' };
  return readActivation(await change('/shadow-activate', { ...body, ...folderField(sourceDir) }));
}

/** Lets the schedules run on both sides. */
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
    const result = readActivation(await change('/shadow-activate', body));
    const { shadow_cutover: cutover } = result;
    return { ...result, shadow_cutover: cutover && { ...cutover, mode: 'parallel_both' } };
  } catch (error) {
    // Only an engine that does not know this mode insists on the other yes.
    if (!(error instanceof MigrationError) || error.code !== 'CONFIRMATION_REQUIRED') throw error;
    throw new MigrationError(translate('mig86.err_update_engine'), 400, error.code);
  }
}
