/*
 * Recomputes the model readiness of the chat whenever a watched engine value or the lease check
 * changes, and writes it to the given store. The same pass notes a shared bot's move to another
 * account, asks for a fresh account list when an answer contradicts the present one, and starts a
 * repair if the selection cannot answer. What has to outlive a pass, such as the repairs already
 * tried, sits in variables of the closure, so each follower has its own memory. Callers end the
 * subscriptions and the timer with stop.
 */
import type { Store } from '../../engine/store';
import { isAuthErrorLine } from '../../i18n/botText';
import { translate } from '../../i18n/translate';
import { isInstanceReady } from '../../models/instances';
import { type LeasesCheck, leasesCheck } from '../../sharing/leasesCheck';
import { sharedBotOf, upsertSharedBot } from '../../sharing/sharedBots';
import { emptyCore } from '../../shell/engineState/context';
import { sameJson } from '../../shell/engineState/sameJson';
import type { EngineState, EngineValues } from '../../shell/engineState/types';
import { isMoveToOwnModel } from './isMoveToOwnModel';
import { findModelRepair, type ModelRepair, repairKey } from './modelRepair';
import { createQuotaMemory, findQuotaNotice } from './quotaNotice';
import { modelNameOf, readModels, selectionOf } from './readModels';
import type { Readiness, ReadinessValues } from './types';

/**
 * The engine subscription compares these by identity and skips the pass if none has changed. A
 * value that a pass depends on has to be listed here, or the readiness goes stale.
 */
const sources = [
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

/** For so long a repair waits for somebody to begin checking what others share. */
const PATIENCE_MS = 4000;

export interface ModelFollower
  extends Pick<Readiness, 'switchModel' | 'dismissQuota' | 'requestOwnModel'> {
  /** Reads everything anew, for instance in another language. */
  refresh(): void;
  stop(): void;
}

/** Keeps the readiness of the chat true, and the bot on a model that can answer. */
export function followModels(engine: EngineState, state: Store<ReadinessValues>): ModelFollower {
  // Keys stay here even if the save fails, so this follower does not repeat a failed repair.
  const triedRepairs = new Set<string>();
  const quotas = createQuotaMemory();
  let last: EngineValues | null = null;
  // As long as the engine still holds this very array, its accounts count as not read yet. The
  // comparison is by identity: another array counts as read even if it is empty.
  let unreadList = emptyCore.instances;
  let lastModel: { botId: string; instanceId: string } | null = null;
  let wantsOwnModel = false;
  let lastAnswer: string | undefined;
  let isPatient = true;
  let areLeasesKnown = false;

  function readLeases(): LeasesCheck {
    const { state } = leasesCheck.get();
    // Once the patience has run out, an unknown check counts as failed, which lets findModelRepair
    // act on accounts it can see. A pending check stays pending however long it takes.
    const leases = state === 'unknown' && !isPatient ? 'failed' : state;
    // Once known, it stays known, so a later check in progress does not hide a missing model
    // again.
    areLeasesKnown ||= leases === 'ok' || leases === 'failed';
    return leases;
  }

  /** An answer, or none, can tell more of an account than the list that was read before. */
  function followAnswers({ selectedMessages, instances, ...now }: EngineValues): void {
    const last = selectedMessages.at(-1);
    // Marking the id first means that one answer asks for at most one reload, even if the new list
    // still disagrees with it.
    if (last?.role !== 'bot' || last.kind !== 'text' || last.id === lastAnswer) return;
    lastAnswer = last.id;
    const chosen = selectionOf(now)?.instanceId;
    const account = instances.find((one) => one.instanceId === chosen);
    const hasAnswered = !last.hasFailed;
    // The list is wrong in two cases: the account is listed as ready but the answer failed, or it
    // is listed as not ready but has answered.
    if (account && isInstanceReady(account) !== hasAnswered) void engine.refreshInstances();
  }

  /** Notes when a shared bot has moved to an account of the user's own. */
  function followOwnModel(now: EngineValues): void {
    const { selectedBot, instances } = now;
    const instanceId = selectionOf(now)?.instanceId;
    const before = lastModel;
    lastModel = selectedBot && instanceId ? { botId: selectedBot.id, instanceId } : null;
    // The first pass for a bot has no earlier account to compare with, and a wish expressed for
    // one bot must not carry over to the next.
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

  async function repair(wanted: ModelRepair): Promise<void> {
    if (triedRepairs.has(repairKey(wanted))) return;
    // Added before the await, because another pass can run during the save, find the same repair
    // and save it twice.
    triedRepairs.add(repairKey(wanted));
    const { botId, threadId, selection, label } = wanted;
    if (!(await engine.saveModel(botId, threadId, selection))) return;
    engine.setNotice(translate('Выбрана рабочая модель: {value0}', { value0: label }));
  }

  function refresh(): void {
    const now = engine.get();
    // Stored before the steps below, so that an engine event they set off is compared with the
    // values of this pass.
    last = now;
    followOwnModel(now);
    followAnswers(now);
    // Once the engine is there, the list that it sends takes the place of this one.
    if (now.authPhase !== 'connected') unreadList = now.instances;
    const models = readModels(now, now.instances !== unreadList);
    const { instanceId, model } = selectionOf(now) ?? {};
    const notice = findQuotaNotice(now.selectedMessages, now.sendErrorRaw);
    // Runs for sponsored bots too, because the filter also records which model a notice belongs to
    // and when a send error has gone.
    const current = quotas.filter(notice, `${instanceId}/${model}`);
    const quota = models.isSponsored ? null : current;
    const isRepairable = models.check === 'ready' && !models.isSponsored;
    const leases = readLeases();
    const wanted = isRepairable ? findModelRepair(now, leases) : null;
    // What is about to be repaired, or may belong to somebody else, is not called missing.
    const missing = wanted || !areLeasesKnown ? null : models.missing;
    // Objects with equal content keep their old identity, so a subscriber that compares by
    // reference sees no change.
    state.set((old) => ({
      ...models,
      missing: sameJson(old.missing, missing) ? old.missing : missing,
      switchTarget: sameJson(old.switchTarget, models.switchTarget)
        ? old.switchTarget
        : models.switchTarget,
      quota: sameJson(old.quota, quota) ? old.quota : quota,
    }));
    if (wanted) void repair(wanted);
  }

  const stops = [
    engine.subscribe(() => {
      const now = engine.get();
      if (sources.some((name) => now[name] !== last?.[name])) refresh();
    }),
    leasesCheck.subscribe(refresh),
  ];
  refresh();
  // Nothing else would end the waiting if the lease check stayed unknown without an event.
  const patience = setTimeout(() => {
    isPatient = false;
    refresh();
  }, PATIENCE_MS);

  return {
    refresh,
    stop() {
      clearTimeout(patience);
      for (const stop of stops) stop();
    },

    async switchModel() {
      const { switchTarget, isSwitching, isSponsored } = state.get();
      const { selection, instances, sendErrorRaw } = engine.get();
      if (!switchTarget?.model || !selection || isSwitching || isSponsored) return;
      const { instanceId, model, name } = switchTarget;
      // Set before the await, so that a second call returns early while the save is running.
      state.set({ isSwitching: true });
      const { botId, threadId } = selection;
      const isSaved = await engine.saveModel(botId, threadId, { instanceId, model });
      state.set({ isSwitching: false });
      if (!isSaved) return;
      // What was said about the old model no longer holds.
      if (isAuthErrorLine(sendErrorRaw)) engine.clearSendError();
      const instance = instances.find((one) => one.instanceId === instanceId);
      const values = { value0: name, value1: modelNameOf(instance, model) };
      engine.setNotice(translate('Бот переключён на {value0} · {value1}', values));
    },

    dismissQuota() {
      const { quota } = state.get();
      if (quota) quotas.dismiss(quota.key);
      // Dismissing changes just the filter's memory; this pass takes the notice out of the store.
      refresh();
    },

    requestOwnModel(isWanted) {
      wantsOwnModel = isWanted;
    },
  };
}
