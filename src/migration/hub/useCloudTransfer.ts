/*
 * Carries one agent from choosing what to copy to the receipt of the upload. The target is looked
 * up once on mount, and each change of the choice starts a new size estimate. `prepare` and `send`
 * then pass the same choice and target to the session. Both of them and `topUp` run through one
 * `useAction`, which supplies the shared `running` and `error`.
 */
import { useEffect, useMemo, useState } from 'react';
import type { ArchiveCounts } from '../../engine/migration/ledger';
import { useAction } from '../../shell/kit/useAction';
import { getCloudTarget } from '../service/migrationRequests';
import type { CloudTarget, ImportSession } from '../service/types';
import { NO_TARGET } from './cloudFormat';
import { importErrorText } from './importErrorText';

/**
 * "missing" means that the lookup succeeded without a target, or that sending gave no receipt.
 * "error" means that the lookup itself failed.
 */
type TargetState = 'loading' | 'ok' | 'missing' | 'error';
type Prepared = Awaited<ReturnType<ImportSession['prepareCloud']>>;
type Sent = NonNullable<Awaited<ReturnType<ImportSession['sendCloud']>>>;
type Counts = Pick<ArchiveCounts, 'added' | 'updated'>;

export interface CloudTransferInput {
  session: ImportSession;
  agentId: string;
  disabledCardIds: ReadonlySet<string>;
  /** Imports a newer export and replaces the session. */
  onTopUp: (file: File) => Promise<Counts>;
}

const emptyThreadIds: ReadonlySet<string> = new Set();

/** Holds the state of copying an agent to the cloud: choice, summary and result. */
export function useCloudTransfer({
  session,
  agentId,
  disabledCardIds,
  onTopUp,
}: CloudTransferInput) {
  const { running, run, error } = useAction(importErrorText);
  const [target, setTarget] = useState<CloudTarget | null>(null);
  const [targetState, setTargetState] = useState<TargetState>('loading');
  const [targetError, setTargetError] = useState('');
  const [includePassport, setIncludePassport] = useState(true);
  // Callers must set a new set instead of changing this one. React compares by reference, so a
  // changed set would leave the choice and the size as they were.
  const [threadIds, setThreadIds] = useState(emptyThreadIds);
  const [size, setSize] = useState<number | null>(null);
  const [prepared, setPrepared] = useState<Prepared | null>(null);
  const [sent, setSent] = useState<Sent | null>(null);
  const [added, setAdded] = useState<Counts | null>(null);

  useEffect(() => {
    // Drops an answer that arrives after the unmount.
    let isCurrent = true;
    getCloudTarget().then(
      (cloudTarget) => {
        if (!isCurrent) return;
        setTarget(cloudTarget);
        setTargetState(cloudTarget ? 'ok' : 'missing');
      },
      (failure) => {
        if (!isCurrent) return;
        setTargetState('error');
        setTargetError(importErrorText(failure));
      },
    );
    return () => {
      isCurrent = false;
    };
  }, []);

  // The estimate below depends on this object. Without the memo, it would start again after every
  // render. This also needs a `disabledCardIds` that keeps its identity between renders.
  const choice = useMemo(
    () => ({ includePassport, threadIds, disabledCardIds }),
    [includePassport, threadIds, disabledCardIds],
  );
  useEffect(() => {
    let isCurrent = true;
    // Estimates with `NO_TARGET` until the target is known, then runs again. The cleanup marks the
    // older request as outdated, so a slow answer for a previous choice cannot replace the newer
    // size. A failed estimate clears the size and shows no error.
    session.estimateCloudBytes(agentId, choice, target ?? NO_TARGET).then(
      (bytes) => isCurrent && setSize(bytes),
      () => isCurrent && setSize(null),
    );
    return () => {
      isCurrent = false;
    };
  }, [session, agentId, choice, target]);

  return {
    target,
    targetState,
    targetError,
    choice,
    setIncludePassport,
    setThreadIds,
    size,
    prepared,
    sent,
    added,
    running,
    error,

    prepare: () =>
      run('look', async () => {
        if (target) setPrepared(await session.prepareCloud(agentId, choice, target));
      }),
    // A summary describes the choice it was prepared with, so it is dropped before editing.
    editChoice: () => setPrepared(null),
    startAgain: () => setSent(null),

    send: () =>
      run('send', async () => {
        if (!target) return;
        const receipt = await session.sendCloud(agentId, choice, target);
        // Without a receipt, the target counts as missing and the summary is discarded.
        if (receipt) return setSent(receipt);
        setTargetState('missing');
        setPrepared(null);
      }),

    topUp: (file: File) => run('topUp', async () => setAdded(await onTopUp(file))),
  };
}

export type CloudTransfer = ReturnType<typeof useCloudTransfer>;
