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
import { AccessFailure } from './accessFailure';
import { type AdminAccessSnapshot, readAdminSnapshot, saveAdminSnapshot } from './accessSnapshot';
import {
  changeVaultBots,
  listVaultItems,
  vaultBotsWith,
  vaultBotsWithout,
  vaultItemCoversBot,
  vaultItemKey,
} from './vaultAccess';

interface OldDesktopBridge {
  approvals?: {
    setMode?: (botId: string, mode: ApprovalMode, scope: object) => unknown;
  };
}

/** The older desktop companion keeps an approval mode of its own for each bot. */
function tellDesktop(botId: string, mode: ApprovalMode): void {
  const { tolvaBridge } = window as { tolvaBridge?: OldDesktopBridge };
  const tell = async () =>
    tolvaBridge?.approvals?.setMode?.(botId, mode, { applyToAllThreads: true });
  // The engine's own mode holds, whatever becomes of this one.
  tell().catch(() => {});
}

async function recordRights(engine: EngineState, botId: string): Promise<AdminAccessSnapshot> {
  const { api } = engine;
  // This will be all that is known of them, so both are read anew.
  const [bots, vault] = await Promise.all([engine.refreshBots(), getVault(api)]);
  const bot = bots.find(({ id }) => id === botId);
  if (!bot) throw new EngineError('The bot is gone', 404);
  const enabledServers = async () =>
    (await getBotMcpServers(api, botId)).filter(({ on }) => on).map(({ id }) => id);
  const ownModes = bot.tasks.flatMap(({ threadId, approvalMode }) =>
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
    threads: Object.fromEntries(ownModes),
  };
}

/** The engine has looked at the request and done nothing. After anything else nobody knows. */
const isRefusal = (error: unknown) =>
  error instanceof EngineError && error.status >= 400 && error.status < 500 && error.status !== 408;

/** Gives a bot all rights, once those that it has are stored. */
export async function giveFullAccess(
  engine: EngineState,
  botId: string,
  grant?: StepUpGrant,
): Promise<AdminAccessSnapshot> {
  const before = readAdminSnapshot(botId);
  // An earlier try may have reached the engine: its record alone tells the rights from before.
  const snapshot = before?.active ? before : await recordRights(engine, botId);
  if (!saveAdminSnapshot(botId, snapshot)) {
    throw new AccessFailure(
      translate(
        'Браузер не смог сохранить прежние права. Полный доступ не включён; разрешите локальное хранилище и повторите.',
      ),
    );
  }
  let answer: unknown;
  try {
    answer = await setBotAccessAll(engine.api, botId, true, grant);
  } catch (error) {
    if (isRefusal(error)) saveAdminSnapshot(botId, before);
    throw error;
  }
  if (asRecord(answer).hostedFallbackToAuto === true || snapshot.approval !== 'full') {
    tellDesktop(botId, 'full');
  }
  // A slow answer leaves time to clear the page's storage.
  if (!saveAdminSnapshot(botId, snapshot)) {
    throw new AccessFailure(
      translate(
        'Полный доступ включён, но браузер не смог сохранить прежние права. Прежде чем выключать его, проверьте права вручную.',
      ),
    );
  }
  return snapshot;
}

async function restoreThreads(
  engine: EngineState,
  botId: string,
  threads: AdminAccessSnapshot['threads'] = {},
): Promise<void> {
  const restore = async ([threadId, mode]: [string, ApprovalMode]) => {
    try {
      await setThreadApproval(engine.api, botId, threadId, mode, true);
    } catch (error) {
      // Meanwhile the thread may have been deleted. One that was free to act by itself asks from
      // now on like its bot, until the owner confirms that again.
      const isExpected =
        error instanceof EngineError && (error.status === 404 || error.code === 'step_up_needed');
      if (!isExpected) throw error;
    }
  };
  await Promise.all(Object.entries(threads).map(restore));
}

/** Gives a bot back precisely the rights that it had. */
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
    // The owner had agreed to it before.
    ...(approvalMode === 'auto' && surface === 'local' && { acknowledgeLocalAuto: true }),
  });
  if (approvalMode !== 'full') tellDesktop(botId, approvalMode);
  await restoreThreads(engine, botId, snapshot.threads);
  const { bots } = engine.get();
  await changeVaultBots(engine.api, (item) =>
    vault[vaultItemKey(item)]?.hadAccess
      ? vaultBotsWith(item, botId)
      : vaultBotsWithout(item, botId, bots),
  );
  const inactive = { ...snapshot, active: false };
  if (!saveAdminSnapshot(botId, inactive)) {
    throw new AccessFailure(
      translate('Права возвращены, но браузер не смог обновить отметку о прежних правах.'),
    );
  }
  return inactive;
}
