import { useEffect, useRef, useState } from 'react';
import type { Lease } from '../../engine/records/lease';
import { hasLoanEnded } from '../../engine/sharedBots';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { getRentedBots } from '../rentedBots';
import { getStoredShare } from '../sharedBots';
import { useSharedBotFor } from '../useSharedBotFor';
import { DockHints } from './DockHints';
import { BudgetExhaustedNotice, ExpiredNotice, QuotaProtectedNotice } from './DockNotices';
import { getDockState, isSharingError, isWaitingForOwner } from './dockState';
import { useAccessRequest } from './useAccessRequest';
import { useHasResumed } from './useHasResumed';
import { useLease } from './useLease';
import './RentedBotDock.css';

export interface RentedBotDockProps {
  botId: string;
  /** The error of the last message that the engine rejected. */
  errorRaw: string | null;
  busySeq85: boolean;
  /** The draft of the text field, which is hidden while the bot is read-only. */
  draft: string;
  hasOwnModel: boolean;
  onUseOwnModel: () => void;
  onConnectModel: () => void;
  onOpenBotSettings: () => void;
  onCreateBot: (templateId?: string) => void;
  onReadonly: (isReadOnly: boolean) => void;
}

function useFinishedTurns(isBusy: boolean): number {
  const [finishedTurns, setFinishedTurns] = useState(0);
  const wasBusy = useRef(isBusy);
  useEffect(() => {
    if (wasBusy.current && !isBusy) setFinishedTurns((before) => before + 1);
    wasBusy.current = isBusy;
  }, [isBusy]);
  return finishedTurns;
}

/**
 * Drops the error when the terms of the share change, because the owner may have solved the
 * problem.
 */
function useCurrentError(error: string | null, terms: string): string | null {
  const [reported, setReported] = useState({ error, terms });
  if (reported.error !== error) setReported({ error, terms });
  return reported.terms === terms ? error : null;
}

/** Returns the limit that is stored on this device, if it belongs to this lease. */
function getStoredLimit(botId: string, lease: Lease) {
  const { grantId, limitSeq85 } = getStoredShare(botId);
  const isSame = !lease.grantId || !grantId || lease.grantId === grantId;
  return isSame ? limitSeq85 : undefined;
}

/**
 * The notices above the text field of a shared bot: why it does not answer, or soon will not, and
 * what the guest can do.
 */
export function RentedBotDock(props: RentedBotDockProps) {
  const { botId, busySeq85, onReadonly } = props;
  const { engine } = useWorkspace();
  const bot = useStore(engine, (state) => state.bots.find(({ id }) => id === botId));
  const instances = useStore(engine, (state) => state.instances);
  const threadModel = useStore(engine, (state) => state.selectedTask?.modelSelection);
  const instanceId = (threadModel ?? bot?.modelSelection)?.instanceId;
  const isOnOwnModel = useSharedBotFor(bot, instances, instanceId) === null;
  const shared = bot?.shared;
  const terms = JSON.stringify(shared ?? null);
  const errorRaw = useCurrentError(props.errorRaw, terms);
  const finishedTurns = useFinishedTurns(busySeq85);
  const isShared = Boolean(shared) || getRentedBots().includes(botId) || isSharingError(errorRaw);
  const reason = `${errorRaw} ${finishedTurns} ${terms}`;
  const { lease: loadedLease, isCurrent } = useLease(isShared ? botId : null, reason);
  // The bot's record reports the end of the loan earlier than the lease request.
  const lease =
    shared && hasLoanEnded(bot) ? { ...loadedLease, status: shared.status } : loadedLease;
  const state = getDockState(errorRaw, lease, getStoredLimit(botId, lease), isOnOwnModel);
  const hasResumed = useHasResumed(botId, terms, isWaitingForOwner(state), busySeq85);
  const problem = `${botId} ${state.kind} ${errorRaw}`;
  const noticeProps = { ...props, lease, ...useAccessRequest(lease, problem, bot?.refusedRequest) };

  // Waits for the lease, because only the lease says who has ended the loan.
  const isReasonKnown = isCurrent || loadedLease.status === 'expired_readonly';
  const isReadOnly = isShared && state.kind === 'readonly' && isReasonKnown;
  const latestOnReadonly = useRef(onReadonly);
  useEffect(() => {
    latestOnReadonly.current = onReadonly;
  });
  useEffect(() => latestOnReadonly.current(isReadOnly), [isReadOnly]);
  useEffect(() => () => latestOnReadonly.current(false), []);

  if (!isShared) return null;
  if (state.kind === 'readonly') {
    return isReasonKnown ? <ExpiredNotice {...noticeProps} state={state} /> : null;
  }
  if (state.kind === 'protected') return <QuotaProtectedNotice {...noticeProps} state={state} />;
  if (state.kind === 'out') return <BudgetExhaustedNotice {...noticeProps} state={state} />;
  return (
    <DockHints {...props} lease={lease} state={state} hasResumed={hasResumed && !isOnOwnModel} />
  );
}
