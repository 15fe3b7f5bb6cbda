import { useEffect, useRef, useState } from 'react';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import { type MemoryFile, readMemoryFile, writeMemoryFile } from '../../engine/endpoints/memory';
import { asSentText } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { draftKey, drafts, keepDraft } from './drafts';
import type { Status } from './StatusLine';
import { memorySaveErrorText, reasonIn } from './saveErrorText';

interface FilePlace {
  botId: string;
  path: string;
  onSaved: () => void;
}

/** What somebody else has written meanwhile. */
export interface OtherVersion {
  text: string;
  hash: string;
}

/** A note as it is edited. A note that could not be read is never written over. */
export function useMemoryFile({ botId, path, onSaved }: FilePlace) {
  const { api } = useWorkspace().engine;
  const draft = useStore(drafts, (all) => all[draftKey(botId, path)]);
  const [file, setFile] = useState<MemoryFile | null>(draft?.file ?? null);
  const [attempt, setAttempt] = useState(0);
  const [readError, setReadError] = useState<string | null>(null);
  const [status, setStatus] = useState<Status | null>(null);
  const [conflict, setConflict] = useState<OtherVersion | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  // Two presses may come before the next drawing.
  const isLocked = useRef(false);
  const text = draft?.text ?? file?.text ?? '';

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt reads anew
  useEffect(() => {
    if (file) return;
    let isCurrent = true;
    setReadError(null);
    void offlineAsFailure(readMemoryFile(api, botId, path)).then((result) => {
      if (!isCurrent) return;
      if (result.ok) setFile(result.value);
      else if (result.status === 404) setFile({ path, text: '', hash: '', exists: false });
      else {
        const value0 = reasonIn(result.error);
        setReadError(translate('Не удалось прочитать: {value0}', { value0 }));
      }
    });
    return () => {
      isCurrent = false;
    };
  }, [api, botId, path, attempt]);

  const write = async (expectedHash: string) => {
    if (isLocked.current) return;
    isLocked.current = true;
    setIsSaving(true);
    const call = writeMemoryFile(api, botId, path, text, expectedHash);
    const result = await offlineAsFailure(call);
    isLocked.current = false;
    setIsSaving(false);
    if (result.ok) {
      const saved = { ...result.value, path, text };
      // Who went on writing meanwhile keeps that.
      keepDraft(botId, saved, drafts.get()[draftKey(botId, path)]?.text ?? text);
      setFile(saved);
      setConflict(null);
      setStatus({ tone: 'success', text: translate('Сохранено') });
      onSaved();
      return;
    }
    if (result.status === 409) {
      const { current, currentHash } = result.body;
      setConflict({ text: asSentText(current), hash: asSentText(currentHash) });
    }
    setStatus({ tone: 'danger', text: memorySaveErrorText(result.status, result.error) });
  };

  return {
    file,
    text,
    readError,
    status,
    conflict,
    isSaving,
    isUnsaved: draft !== undefined,
    readAgain: () => setAttempt(attempt + 1),
    edit(next: string): void {
      if (!file) return;
      keepDraft(botId, file, next);
      setStatus(null);
    },
    save: () => file && draft && write(file.hash),
    /** Saves over the other version, unless that has changed once more. */
    overwrite: () => conflict && write(conflict.hash),
    takeOther(): void {
      if (!conflict) return;
      const other = { path, ...conflict, exists: conflict.hash !== '' };
      keepDraft(botId, other, other.text);
      setFile(other);
      setConflict(null);
      setStatus(null);
    },
  };
}
