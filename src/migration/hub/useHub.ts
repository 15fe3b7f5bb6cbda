import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { type ImportRecord, migrationAccountScope } from '../../engine/migration/ledger';
import type { ImportPlatform } from '../../engine/migration/migrationDocument';
import { translate } from '../../i18n/translate';
import { useAction } from '../../shell/kit/useAction';
import { useQuery } from '../../shell/kit/useQuery';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { listImports } from '../service/migrationRequests';
import { openImport } from '../service/openImport';
import type {
  ImportCommitResult,
  ImportInput,
  ImportSession,
  ReviewDocument,
} from '../service/types';
import { type CardSwitches, getCardSwitches, getDisabledCardIds } from './cardSwitches';
import { importErrorText } from './importErrorText';

/**
 * Holds the export that a screen has opened. The export is closed when another one replaces it or
 * the screen unmounts. If it is still being read then, reading stops.
 */
function useOpenExport(scope: string) {
  const [session, setSession] = useState<ImportSession | null>(null);
  const [messagesRead, setMessagesRead] = useState(0);
  const readController = useRef<AbortController>(undefined);
  useEffect(() => () => session?.close(), [session]);
  useEffect(() => () => readController.current?.abort(), []);
  return {
    session,
    setSession,
    messagesRead,
    /** The caller must pass the session to `setSession` or close it. */
    read(source: Pick<ImportInput, 'file' | 'text' | 'platform'>): Promise<ImportSession> {
      readController.current = new AbortController();
      setMessagesRead(0);
      const { signal } = readController.current;
      return openImport({ ...source, scope, signal, onProgress: setMessagesRead });
    },
  };
}

const noRecords: ImportRecord[] = [];

/** Returns the earlier imports of the account. */
function useImportRecords(scope: string) {
  const { answer, reload } = useQuery(scope, () => listImports(scope));
  return { records: answer ?? noRecords, reload };
}

/**
 * Finds the earlier import that contains one of these agents. Two accounts of an assistant have
 * agents with the same ids, so the bots that were just imported come first.
 */
function findImportRecord(
  records: readonly ImportRecord[],
  { agents, source }: Pick<ReviewDocument, 'agents' | 'source'>,
  result: ImportCommitResult | null,
): ImportRecord | undefined {
  const matching = records.filter(
    ({ platform, source_agent_id: id }) =>
      platform === source.platform && agents.some((agent) => agent.source_agent_id === id),
  );
  const isImported = ({ bot_id }: ImportRecord) => result?.bots.some(({ id }) => id === bot_id);
  return matching.find(isImported) ?? matching[0];
}

type Step = 'pick' | 'source' | 'review' | 'done';

interface Input {
  text: string;
  fileName: string;
}
const emptyInput: Input = { text: '', fileName: '' };

interface Source {
  file?: File | Promise<File>;
  text?: string;
}

/** Holds the state of the import window and runs its steps. */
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
  const [input, setInput] = useState(emptyInput);
  const [on, setOn] = useState<CardSwitches>({});
  const [result, setResult] = useState<ImportCommitResult | null>(null);
  const disabledCardIds = useMemo(
    () => getDisabledCardIds(session?.document.agents ?? [], on),
    [session, on],
  );

  const pick = (next: ImportPlatform) => {
    setPlatform(next);
    setInput(emptyInput);
    setSession(null);
    setError(null);
    setStep('source');
  };
  const open = (source: Source, from = platform) =>
    run('read', async () => {
      // Closes the previous export first, because two large exports may exceed the memory of the
      // page.
      setSession(null);
      const file = await source.file;
      if (file) setInput((before) => ({ ...before, fileName: file.name }));
      const opened = await read({ ...source, file, platform: from });
      setOn(getCardSwitches(opened.document));
      setSession(opened);
      setStep('review');
    });
  const openInitialFile = useEffectEvent(() => {
    if (initialFile) void open({ file: initialFile });
  });
  useEffect(() => openInitialFile(), []);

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
    disabledCardIds,
    result,
    running,
    error,

    pick,

    changeText(text: string) {
      setInput({ ...input, text });
      setError(null);
    },

    /** Loads the earlier imports and the bots again, after an import that did not use this hook. */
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

    /** The platform is detected from the archive. */
    openDropped(file: File | Promise<File>) {
      pick('custom_other');
      void open({ file }, 'custom_other');
    },

    importAgents: () =>
      run('import', async () => {
        if (!session) return;
        setResult(await session.commit(disabledCardIds, settingsStore.importTeam));
        setStep('done');
        reload();
        // If the bot list cannot be loaded now, the next event of the engine updates it.
        engine.refreshBots().catch(() => {});
      }),

    async sync() {
      if (!session) return { added: 0, updated: 0 };
      const counts = await session.sync(findImportRecord(records, session.document, result));
      reload();
      return counts;
    },

    /** Continues with a newer export of the same agents. */
    async syncNewer(file: File) {
      const newer = await read({ file, platform });
      try {
        const record = findImportRecord(records, newer.document, result);
        const counts = await newer.sync(record);
        setOn(getCardSwitches(newer.document, on));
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
