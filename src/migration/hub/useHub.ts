import { useEffect, useEffectEvent, useMemo, useState } from 'react';
import { migrationAccountScope } from '../../engine/migration/ledger';
import type { ImportPlatform } from '../../engine/migration/migrationDocument';
import { translate } from '../../i18n/translate';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { ImportCommitResult } from '../service/types';
import { type CardSwitches, switchedOff, switchesOf } from './cardSwitches';
import { findRecord } from './findRecord';
import { importErrorText } from './importErrorText';
import { useImportRecords } from './useImportRecords';
import { useOpenExport } from './useOpenExport';

type Step = 'pick' | 'source' | 'review' | 'done';

interface Input {
  text: string;
  fileName: string;
}
const noInput: Input = { text: '', fileName: '' };

interface Source {
  file?: File | Promise<File>;
  text?: string;
}

/** The way of an agent into Tolva, step by step. */
export function useHub(initialPlatform?: ImportPlatform, initialFile?: File | Promise<File>) {
  const { engine, settingsStore } = useWorkspace();
  const scope = useStore(engine, ({ cloudSession }) =>
    migrationAccountScope(cloudSession?.accountId ?? null),
  );
  const { records, reload } = useImportRecords(scope);
  const { session, setSession, messagesRead, read } = useOpenExport(scope);
  const { running, run, error, setError } = useAction(importErrorText);
  const [step, setStep] = useState<Step>(initialPlatform ? 'source' : 'pick');
  const [platform, setPlatform] = useState<ImportPlatform>(initialPlatform ?? 'claude_duet');
  const [input, setInput] = useState(noInput);
  const [on, setOn] = useState<CardSwitches>({});
  const [result, setResult] = useState<ImportCommitResult | null>(null);
  const off = useMemo(() => switchedOff(session?.document.agents ?? [], on), [session, on]);

  const pick = (next: ImportPlatform) => {
    setPlatform(next);
    setInput(noInput);
    setSession(null);
    setError(null);
    setStep('source');
  };
  const open = (source: Source, from = platform) =>
    run('read', async () => {
      // Two long exports at once may be more than the page can hold.
      setSession(null);
      const file = await source.file;
      if (file) setInput((before) => ({ ...before, fileName: file.name }));
      const opened = await read({ ...source, file, platform: from });
      setOn(switchesOf(opened.document));
      setSession(opened);
      setStep('review');
    });
  const openFirst = useEffectEvent(() => {
    if (initialFile) void open({ file: initialFile });
  });
  useEffect(() => openFirst(), []);

  return {
    step,
    platform,
    input,
    messagesRead,
    records,
    scope,
    session,
    on,
    setOn,
    switchedOff: off,
    result,
    running,
    error,

    pick,

    write(text: string) {
      setInput({ ...input, text });
      setError(null);
    },

    /** For what has come in on another way. */
    refresh() {
      reload();
      engine.refreshBots().catch(() => {});
    },

    back() {
      setError(null);
      setStep(step === 'review' ? 'source' : 'pick');
    },

    open(source: Source) {
      if (source.file || source.text?.trim()) return open(source);
      setError(translate('mig.err_empty'));
    },

    /** The archive itself tells whose export it is. */
    openDropped(file: File | Promise<File>) {
      pick('custom_other');
      void open({ file }, 'custom_other');
    },

    bringOver: () =>
      run('import', async () => {
        if (!session) return;
        setResult(await session.commit(off, settingsStore.importTeam));
        setStep('done');
        reload();
        // The new agents are there; the list learns of them with the next change at the latest.
        engine.refreshBots().catch(() => {});
      }),

    async sync() {
      if (!session) return { added: 0, updated: 0 };
      const counts = await session.sync(findRecord(records, session.document));
      reload();
      return counts;
    },

    /** Goes on with a newer export of the same agents. */
    async syncNewer(file: File) {
      const newer = await read({ file, platform });
      try {
        const counts = await newer.sync(findRecord(records, newer.document));
        setOn(switchesOf(newer.document, on));
        setSession(newer);
        reload();
        return counts;
      } catch (error) {
        newer.close();
        throw error;
      }
    },
  };
}

export type Hub = ReturnType<typeof useHub>;
