import type { ProviderInstance } from '../../engine/records/providerTypes';
import type { Store } from '../../engine/store';
import { isAuthErrorLine } from '../../i18n/botText';
import { translate } from '../../i18n/translate';
import { isInstanceReady } from '../../models/instances';
import { type LeasesCheck, leasesCheck } from '../../sharing/leasesCheck';
import { type SharedBotRecord, sharedBotOf, upsertSharedBot } from '../../sharing/sharedBots';
import { emptyCore } from '../../shell/engineState/context';
import { sameJson } from '../../shell/engineState/sameJson';
import type { EngineState, EngineValues } from '../../shell/engineState/types';
import { findModelRepair, getRepairKey, type ModelRepair } from './modelRepair';
import { createQuotaNoticeFilter, findQuotaNotice } from './quotaNotice';
import { getModelName, getModelReadiness, getModelSelection } from './readModels';
import type { Readiness, ReadinessValues } from './types';

interface ModelChange {
  shared: SharedBotRecord;
  from: string;
  to: string;
  /** The user has asked to use their own model. */
  wantsOwnModel: boolean;
  instances: ProviderInstance[];
}

/** Returns true if the user changes a shared bot from the owner's model to a model of their own. */
export function isMoveToOwnModel({
  shared,
  from,
  to,
  wantsOwnModel,
  instances,
}: ModelChange): boolean {
  const isOwn = to !== shared.sponsorInstanceId && instances.some((one) => one.instanceId === to);
  return from !== to && isOwn && (wantsOwnModel || shared.ownInstanceId === from);
}

const watchedValues = [
  'authPhase',
  'loading',
  'instances',
  'sectionErrors',
  'selection',
  'selectedBot',
  'selectedTask',
  'selectedMessages',
  'sendErrorRaw',
] as const satisfies (keyof EngineValues)[];

/**
 * How long to wait until the page starts to load the bots that other people share with the user.
 * Until then a missing model may still turn out to be a shared one.
 */
const LEASE_CHECK_TIMEOUT_MS = 4000;

export interface ModelTracker
  extends Pick<Readiness, 'switchModel' | 'dismissQuota' | 'requestOwnModel'> {
  /** Recomputes all values, for example after a change of the language. */
  refresh(): void;
  stop(): void;
}

/**
 * Keeps the readiness state up to date, and switches the bot to a working model if its own model
 * cannot answer.
 */
export function trackModels(engine: EngineState, state: Store<ReadinessValues>): ModelTracker {
  const triedRepairs = new Set<string>();
  const quotaNotices = createQuotaNoticeFilter();
  let last: EngineValues | null = null;
  let initialInstances = emptyCore.instances;
  let lastModel: { botId: string; instanceId: string } | null = null;
  let wantsOwnModel = false;
  let lastAnswer: string | undefined;
  let isWaitingForLeases = true;
  let isLeaseCheckDone = false;

  function readLeases(): LeasesCheck {
    const { state } = leasesCheck.get();
    const leases = state === 'unknown' && !isWaitingForLeases ? 'failed' : state;
    isLeaseCheckDone ||= leases === 'ok' || leases === 'failed';
    return leases;
  }

  /**
   * Reloads the accounts if the latest answer contradicts the status of its account, for example
   * if an account with an error has answered.
   */
  function refreshAfterAnswer({ selectedMessages, instances, ...now }: EngineValues): void {
    const last = selectedMessages.at(-1);
    if (last?.role !== 'bot' || last.kind !== 'text' || last.id === lastAnswer) return;
    lastAnswer = last.id;
    const chosen = getModelSelection(now)?.instanceId;
    const account = instances.find((one) => one.instanceId === chosen);
    const hasAnswered = !last.hasFailed;
    if (account && isInstanceReady(account) !== hasAnswered) void engine.refreshInstances();
  }

  /** Detects when the user has moved a shared bot to an account of their own, and saves this. */
  function detectOwnModel(now: EngineValues): void {
    const { selectedBot, instances } = now;
    const instanceId = getModelSelection(now)?.instanceId;
    const before = lastModel;
    lastModel = selectedBot && instanceId ? { botId: selectedBot.id, instanceId } : null;
    if (!lastModel || before?.botId !== lastModel.botId) {
      wantsOwnModel = false;
      return;
    }
    const shared = selectedBot && sharedBotOf(selectedBot);
    const { botId, instanceId: to } = lastModel;
    const isMove =
      shared && isMoveToOwnModel({ shared, from: before.instanceId, to, wantsOwnModel, instances });
    if (isMove) upsertSharedBot({ botId, ownInstanceId: to });
  }

  async function repair(modelRepair: ModelRepair): Promise<void> {
    if (triedRepairs.has(getRepairKey(modelRepair))) return;
    triedRepairs.add(getRepairKey(modelRepair));
    const { botId, threadId, selection, label } = modelRepair;
    if (!(await engine.saveModel(botId, threadId, selection))) return;
    engine.setNotice(translate('Выбрана рабочая модель: {value0}', { value0: label }));
  }

  function refresh(): void {
    const now = engine.get();
    last = now;
    detectOwnModel(now);
    refreshAfterAnswer(now);
    // While the engine is not connected, the account list comes from an earlier session.
    if (now.authPhase !== 'connected') initialInstances = now.instances;
    const models = getModelReadiness(now, now.instances !== initialInstances);
    const { instanceId, model } = getModelSelection(now) ?? {};
    const notice = findQuotaNotice(now.selectedMessages, now.sendErrorRaw);
    const current = quotaNotices.filter(notice, `${instanceId}/${model}`);
    const quota = models.isSponsored ? null : current;
    const isRepairable = models.check === 'ready' && !models.isSponsored;
    const leases = readLeases();
    const modelRepair = isRepairable ? findModelRepair(now, leases) : null;
    // Does not report a missing model while it is being replaced, or while it may still turn out
    // to be a shared one.
    const missing = modelRepair || !isLeaseCheckDone ? null : models.missing;
    state.set((old) => ({
      ...models,
      missing: sameJson(old.missing, missing) ? old.missing : missing,
      switchTarget: sameJson(old.switchTarget, models.switchTarget)
        ? old.switchTarget
        : models.switchTarget,
      quota: sameJson(old.quota, quota) ? old.quota : quota,
    }));
    if (modelRepair) void repair(modelRepair);
  }

  const unsubscribers = [
    engine.subscribe(() => {
      const now = engine.get();
      if (watchedValues.some((name) => now[name] !== last?.[name])) refresh();
    }),
    leasesCheck.subscribe(refresh),
  ];
  refresh();
  const leaseTimer = setTimeout(() => {
    isWaitingForLeases = false;
    refresh();
  }, LEASE_CHECK_TIMEOUT_MS);

  return {
    refresh,
    stop() {
      clearTimeout(leaseTimer);
      for (const stop of unsubscribers) stop();
    },

    async switchModel() {
      const { switchTarget, isSwitching, isSponsored } = state.get();
      const { selection, instances, sendErrorRaw } = engine.get();
      if (!switchTarget?.model || !selection || isSwitching || isSponsored) return;
      const { instanceId, model, name } = switchTarget;
      state.set({ isSwitching: true });
      const { botId, threadId } = selection;
      const isSaved = await engine.saveModel(botId, threadId, { instanceId, model });
      state.set({ isSwitching: false });
      if (!isSaved) return;
      // The error was about the previous model.
      if (isAuthErrorLine(sendErrorRaw)) engine.clearSendError();
      const instance = instances.find((one) => one.instanceId === instanceId);
      const values = { value0: name, value1: getModelName(instance, model) };
      engine.setNotice(translate('Бот переключён на {value0} · {value1}', values));
    },

    dismissQuota() {
      const { quota } = state.get();
      if (quota) quotaNotices.dismiss(quota.key);
      refresh();
    },

    requestOwnModel(isWanted) {
      wantsOwnModel = isWanted;
    },
  };
}
