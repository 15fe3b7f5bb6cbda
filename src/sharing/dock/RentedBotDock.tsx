import { useEffect, useRef, useState } from 'react';
import type { Lease } from '../../engine/records/lease';
import { hasLoanEnded } from '../../engine/sharedBots';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { getRentedBots } from '../rentedBots';
import { storedShare } from '../sharedBots';
import { useSharedBotFor } from '../useSharedBotFor';
import { DockHints } from './DockHints';
import { BudgetOut, Expired, QuotaProtected } from './DockStrips';
import { isSharingError, isStopped, readDock } from './dockState';
import { useAskAuthor } from './useAskAuthor';
import { useIsBack } from './useIsBack';
import { useLease } from './useLease';
import './RentedBotDock.css';

export interface RentedBotDockProps {
  botId: string;
  /** Why the last message was refused. */
  errorRaw: string | null;
  busySeq85: boolean;
  /** What stands in the text field that is gone while the bot can only be read. */
  draft: string;
  hasOwnModel: boolean;
  onUseOwnModel: () => void;
  onConnectModel: () => void;
  onOpenBotSettings: () => void;
  onCreateBot: (templateId?: string) => void;
  onReadonly: (isReadOnly: boolean) => void;
}

/** Counts the turns that have ended. */
function useEnds(isBusy: boolean): number {
  const [ends, setEnds] = useState(0);
  const wasBusy = useRef(isBusy);
  useEffect(() => {
    if (wasBusy.current && !isBusy) setEnds((before) => before + 1);
    wasBusy.current = isBusy;
  }, [isBusy]);
  return ends;
}

/** A refusal, until the terms have changed: the owner may have helped meanwhile. */
function useCurrentError(error: string | null, terms: string): string | null {
  const [told, setTold] = useState({ error, terms });
  if (told.error !== error) setTold({ error, terms });
  return told.terms === terms ? error : null;
}

/** What this device knows of the limit, as far as it is the limit of this very lease. */
function limitKept(botId: string, lease: Lease) {
  const { grantId, limitSeq85 } = storedShare(botId);
  const isSame = !lease.grantId || !grantId || lease.grantId === grantId;
  return isSame ? limitSeq85 : undefined;
}

/** Above the text field of a lent bot: why it does not go on, or soon will not, and what helps. */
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
  const ends = useEnds(busySeq85);
  const applies = Boolean(shared) || getRentedBots().includes(botId) || isSharingError(errorRaw);
  const reason = `${errorRaw} ${ends} ${terms}`;
  const { lease: told, isCurrent } = useLease(applies ? botId : null, reason);
  // The record of the bot says it at once.
  const lease = shared && hasLoanEnded(bot) ? { ...told, status: shared.status } : told;
  const state = readDock(errorRaw, lease, limitKept(botId, lease), isOnOwnModel);
  const isBack = useIsBack(botId, terms, isStopped(state), busySeq85);
  const trouble = `${botId} ${state.kind} ${errorRaw}`;
  const asking = { ...props, lease, ...useAskAuthor(lease, trouble, bot?.refusedRequest) };

  // Only the lease says who has ended it: until then the strip would give a wrong reason.
  const isReasonKnown = isCurrent || told.status === 'expired_readonly';
  const isReadOnly = applies && state.kind === 'readonly' && isReasonKnown;
  const tell = useRef(onReadonly);
  useEffect(() => {
    tell.current = onReadonly;
  });
  useEffect(() => tell.current(isReadOnly), [isReadOnly]);
  useEffect(() => () => tell.current(false), []);

  if (!applies) return null;
  if (state.kind === 'readonly') {
    return isReasonKnown ? <Expired {...asking} state={state} /> : null;
  }
  if (state.kind === 'protected') return <QuotaProtected {...asking} state={state} />;
  if (state.kind === 'out') return <BudgetOut {...asking} state={state} />;
  return <DockHints {...props} lease={lease} state={state} isBack={isBack && !isOnOwnModel} />;
}
