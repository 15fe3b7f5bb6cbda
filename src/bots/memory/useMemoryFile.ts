/*
 * Holds one note while it is read, edited and saved. The typed text lives in the `drafts` store,
 * while the file it is based on is kept in state together with its hash. Each save sends a hash,
 * and a 409 answer means that the server has another version, which is then offered as a conflict.
 * The user can overwrite that version or accept it.
 */
import { useEffect, useRef, useState } from 'react';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import { type MemoryFile, readMemoryFile, writeMemoryFile } from '../../engine/endpoints/memory';
import { asSentText } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { draftKey, drafts, saveDraft } from './drafts';
import { memorySaveErrorText, shortenReason } from './memorySaveErrorText';
import type { ActionStatus } from './StatusLine';

interface MemoryFileOptions {
  botId: string;
  path: string;
  onSaved: () => void;
}

/** The version that was saved on the server after the edit had started. */
export interface ServerVersion {
  text: string;
  /**
   * Empty if the note does not exist on the server.
   */
  hash: string;
}

/**
 * Loads, edits and saves a note. A note that could not be loaded cannot be edited, so that it is
 * never overwritten.
 */
export function useMemoryFile({ botId, path, onSaved }: MemoryFileOptions) {
  const { api } = useWorkspace().engine;
  const draft = useStore(drafts, (all) => all[draftKey(botId, path)]);
  // Starting from the draft's file keeps the hash from when the edit began. If the note has
  // changed since then, saving gives a conflict instead of silently replacing the newer text.
  const [file, setFile] = useState<MemoryFile | null>(draft?.file ?? null);
  const [attempt, setAttempt] = useState(0);
  const [readError, setReadError] = useState<string | null>(null);
  const [status, setStatus] = useState<ActionStatus | null>(null);
  const [conflict, setConflict] = useState<ServerVersion | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  // Prevents a second save before the component renders again.
  const isLocked = useRef(false);
  // The draft comes first, then the loaded file. The empty text is only for the time before
  // loading.
  const text = draft?.text ?? file?.text ?? '';

  // biome-ignore lint/correctness/useExhaustiveDependencies: `attempt` reads the file again
  useEffect(() => {
    // A file restored from a draft or already loaded is not read again, so `reload` has an effect
    // only after a failed read. A 404 is not a failure here: it gives an empty note that can be
    // edited and saved.
    if (file) return;
    // Cleared by the cleanup, so a late answer for a previous note or attempt is ignored.
    let isCurrent = true;
    setReadError(null);
    void offlineAsFailure(readMemoryFile(api, botId, path)).then((result) => {
      if (!isCurrent) return;
      if (result.ok) setFile(result.value);
      else if (result.status === 404) setFile({ path, text: '', hash: '', exists: false });
      else {
        const value0 = shortenReason(result.error);
        setReadError(translate('Не удалось прочитать: {value0}', { value0 }));
      }
    });
    return () => {
      isCurrent = false;
    };
  }, [api, botId, path, attempt]);

  // Sends the text from the current render. Suppose the edit began at hash A and the server is now
  // at B: `save` sends A and gets a 409, then `overwrite` sends B. If the server has moved on to
  // C, that is a 409 too, and the conflict now shows C.
  const write = async (expectedHash: string) => {
    if (isLocked.current) return;
    isLocked.current = true;
    setIsSaving(true);
    const call = writeMemoryFile(api, botId, path, text, expectedHash);
    const result = await offlineAsFailure(call);
    isLocked.current = false;
    setIsSaving(false);
    if (result.ok) {
      // The sent text becomes the new base, with the rest of the file data taken from the answer.
      const saved = { ...result.value, path, text };
      // Keeps the text that the user typed during the request.
      saveDraft(botId, saved, drafts.get()[draftKey(botId, path)]?.text ?? text);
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
    reload: () => setAttempt(attempt + 1),
    edit(newText: string): void {
      // Without a file there is no base for a draft, so typing is ignored until the note has
      // loaded.
      if (!file) return;
      saveDraft(botId, file, newText);
      setStatus(null);
    },
    save: () => file && draft && write(file.hash),
    /** Overwrites the version on the server, unless it has changed again. */
    overwrite: () => conflict && write(conflict.hash),
    acceptServerVersion(): void {
      if (!conflict) return;
      // The empty hash marks a note that is missing on the server, so accepting it gives a file
      // that does not exist yet.
      const serverFile = { path, ...conflict, exists: conflict.hash !== '' };
      // The text equals the file's text, so this removes the draft. Otherwise the draft would
      // still hide the accepted version.
      saveDraft(botId, serverFile, serverFile.text);
      setFile(serverFile);
      setConflict(null);
      setStatus(null);
    },
  };
}
