import type { StepUpGrant } from '../../../engine/client/requestCore';
import { effectiveApprovalMode, effectiveSurface } from '../../../engine/computerGuards';
import { patchBot, setBotAccessAll, setThreadApproval } from '../../../engine/endpoints/bots';
import { getBotMcpServers } from '../../../engine/endpoints/connections';
import { getVault } from '../../../engine/endpoints/vault';
import { EngineError } from '../../../engine/errors';
import { asRecord } from '../../../engine/records/coerce';
import type { ApprovalMode } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../../shell/engineState/types';
import { AccessError } from './accessError';
import { type AdminAccessSnapshot, readAdminSnapshot, saveAdminSnapshot } from './accessSnapshot';
import {
  changeVaultBots,
  listVaultItems,
  vaultBotsWith,
  vaultBotsWithout,
  vaultItemCoversBot,
  vaultItemKey,
} from './vaultItems';

interface OldDesktopBridge {
  approvals?: {
    setMode?: (botId: string, mode: ApprovalMode, scope: object) => unknown;
  };
}

/**
 * Copies the approval mode to the desktop app, because older versions of the app store a mode for
 * each bot themselves.
 */
function syncDesktopApprovalMode(botId: string, mode: ApprovalMode): void {
  const { tolvaBridge } = window as { tolvaBridge?: OldDesktopBridge };
  const sync = async () =>
    tolvaBridge?.approvals?.setMode?.(botId, mode, { applyToAllThreads: true });
  // The engine's approval mode applies even if this call fails.
  sync().catch(() => {});
}

async function createSnapshot(engine: EngineState, botId: string): Promise<AdminAccessSnapshot> {
  const { api } = engine;
  // Reloads the bots and the vault, because the snapshot will be the only record of the previous
  // permissions.
  const [bots, vault] = await Promise.all([engine.refreshBots(), getVault(api)]);
  const bot = bots.find(({ id }) => id === botId);
  if (!bot) throw new EngineError('The bot is gone', 404);
  const enabledServers = async () =>
    (await getBotMcpServers(api, botId)).filter(({ on }) => on).map(({ id }) => id);
  const threadModes = bot.tasks.flatMap(({ threadId, approvalMode }) =>
    approvalMode ? [[threadId, approvalMode]] : [],
  );
  return {
    active: true,
    surface: effectiveSurface(bot),
    browser: bot.browser,
    approval: bot.approvalMode,
    autoApprove: bot.autoApprove,
    mcpServers: bot.mcpServers === undefined ? await enabledServers() : bot.mcpServers,
    vault: Object.fromEntries(
      listVaultItems(vault).map((item) => [
        vaultItemKey(item),
        { hadAccess: vaultItemCoversBot(item, botId), wasAll: item.bots === 'all' },
      ]),
    ),
    threads: Object.fromEntries(threadModes),
  };
}

/**
 * True if the engine rejected the request without changing anything. After other errors the
 * result is unknown.
 */
const isRejected = (error: unknown) =>
  error instanceof EngineError && error.status >= 400 && error.status < 500 && error.status !== 408;

/** Stores the bot's current permissions, then gives it full access. */
export async function grantFullAccess(
  engine: EngineState,
  botId: string,
  grant?: StepUpGrant,
): Promise<AdminAccessSnapshot> {
  const before = readAdminSnapshot(botId);
  // An earlier attempt may already have given the bot full access. Then only the snapshot from
  // that attempt contains the original permissions.
  const snapshot = before?.active ? before : await createSnapshot(engine, botId);
  if (!saveAdminSnapshot(botId, snapshot)) {
    throw new AccessError(
      translate(
        'Браузер не смог сохранить прежние права. Полный доступ не включён; разрешите локальное хранилище и повторите.',
      ),
    );
  }
  let response: unknown;
  try {
    response = await setBotAccessAll(engine.api, botId, true, grant);
  } catch (error) {
    if (isRejected(error)) saveAdminSnapshot(botId, before);
    throw error;
  }
  if (asRecord(response).hostedFallbackToAuto === true || snapshot.approval !== 'full') {
    syncDesktopApprovalMode(botId, 'full');
  }
  // Saves the snapshot again, because the browser storage may have been cleared during a slow
  // request.
  if (!saveAdminSnapshot(botId, snapshot)) {
    throw new AccessError(
      translate(
        'Полный доступ включён, но браузер не смог сохранить прежние права. Прежде чем выключать его, проверьте права вручную.',
      ),
    );
  }
  return snapshot;
}

async function restoreThreadModes(
  engine: EngineState,
  botId: string,
  threads: AdminAccessSnapshot['threads'] = {},
): Promise<void> {
  const restore = async ([threadId, mode]: [string, ApprovalMode]) => {
    try {
      await setThreadApproval(engine.api, botId, threadId, mode, true);
    } catch (error) {
      // Two errors are expected. The thread may have been deleted, or the owner must first
      // confirm the thread's own full access again. Until then the thread uses the mode of the
      // bot.
      const isExpected =
        error instanceof EngineError && (error.status === 404 || error.code === 'step_up_needed');
      if (!isExpected) throw error;
    }
  };
  await Promise.all(Object.entries(threads).map(restore));
}

export async function restoreAccess(
  engine: EngineState,
  botId: string,
  snapshot: AdminAccessSnapshot,
): Promise<AdminAccessSnapshot> {
  const { surface, browser = true, approval, autoApprove = false, mcpServers, vault } = snapshot;
  const approvalMode = effectiveApprovalMode({ approvalMode: approval, autoApprove });
  await patchBot(engine.api, botId, {
    computer: surface === 'chat' ? 'off' : surface === 'auto' ? null : surface,
    browser,
    approvalMode,
    applyToAllThreads: true,
    autoApprove,
    mcpServers,
    // The engine requires this confirmation for automatic approvals on the user's own computer.
    // The owner gave it when this mode was first enabled.
    ...(approvalMode === 'auto' && surface === 'local' && { acknowledgeLocalAuto: true }),
  });
  if (approvalMode !== 'full') syncDesktopApprovalMode(botId, approvalMode);
  await restoreThreadModes(engine, botId, snapshot.threads);
  const { bots } = engine.get();
  await changeVaultBots(engine.api, (item) =>
    vault[vaultItemKey(item)]?.hadAccess
      ? vaultBotsWith(item, botId)
      : vaultBotsWithout(item, botId, bots),
  );
  const inactive = { ...snapshot, active: false };
  if (!saveAdminSnapshot(botId, inactive)) {
    throw new AccessError(
      translate('Права возвращены, но браузер не смог обновить отметку о прежних правах.'),
    );
  }
  return inactive;
}
