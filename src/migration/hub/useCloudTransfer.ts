import { useEffect, useMemo, useState } from 'react';
import type { ArchiveCounts } from '../../engine/migration/ledger';
import { useAction } from '../../shell/kit/useAction';
import { getCloudTarget } from '../service/calls';
import type { CloudTarget, ImportSession } from '../service/types';
import { NO_TARGET } from './cloudRules';
import { importErrorText } from './importErrorText';

type TargetState = 'loading' | 'ok' | 'missing' | 'error';
type Prepared = Awaited<ReturnType<ImportSession['prepareCloud']>>;
type Sent = NonNullable<Awaited<ReturnType<ImportSession['sendCloud']>>>;
type Counts = Pick<ArchiveCounts, 'added' | 'updated'>;

export interface CloudTransferInput {
  session: ImportSession;
  agentId: string;
  disabledCardIds: ReadonlySet<string>;
  /** Reads a newer export; the session is another one afterwards. */
  onTopUp: (file: File) => Promise<Counts>;
}

const noThreads: ReadonlySet<string> = new Set();

/** The way of one agent into the cloud account: choose, look once more, send. */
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
  const [threadIds, setThreadIds] = useState(noThreads);
  const [size, setSize] = useState<number | null>(null);
  const [prepared, setPrepared] = useState<Prepared | null>(null);
  const [sent, setSent] = useState<Sent | null>(null);
  const [added, setAdded] = useState<Counts | null>(null);

  useEffect(() => {
    let isCurrent = true;
    getCloudTarget().then(
      (found) => {
        if (!isCurrent) return;
        setTarget(found);
        setTargetState(found ? 'ok' : 'missing');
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

  const choice = useMemo(
    () => ({ includePassport, threadIds, disabledCardIds }),
    [includePassport, threadIds, disabledCardIds],
  );
  useEffect(() => {
    let isCurrent = true;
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

    look: () =>
      run('look', async () => {
        if (target) setPrepared(await session.prepareCloud(agentId, choice, target));
      }),
    change: () => setPrepared(null),
    again: () => setSent(null),

    send: () =>
      run('send', async () => {
        if (!target) return;
        const receipt = await session.sendCloud(agentId, choice, target);
        if (receipt) return setSent(receipt);
        setTargetState('missing');
        setPrepared(null);
      }),

    topUp: (file: File) => run('topUp', async () => setAdded(await onTopUp(file))),
  };
}

export type CloudTransfer = ReturnType<typeof useCloudTransfer>;
