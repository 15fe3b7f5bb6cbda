/*
 * Runs the preview and download of sent files and holds what the tab shows about them. `open`
 * marks the file as pending, `run` fetches the blob and saves or shows it, and then `open` records
 * a failure and clears the mark. Since the list can change during each wait, state is written
 * afterwards only while `listKey` is still the current one.
 */
import { useEffect, useRef, useState } from 'react';
import { saveBlob } from '../../content/saveFile';
import { downloadMessageFile } from '../../engine/endpoints/attachments';
import { engineErrorText } from '../../engine/errorTexts';
import type { LibraryItem } from '../../engine/records/workspaceTypes';
import { translate } from '../../i18n/translate';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { FileAction, FileRowsState } from './FileRows';
import { previewKindOf, sanitizeFileName } from './fileTree';

/**
 * Limits what is put on the page, not what is downloaded: the whole blob is read before the text
 * is cut.
 */
const MAX_TEXT_LENGTH = 100_000;

/** An open file with the blob URL of its image, or its text. */
export interface OpenFile {
  file: LibraryItem;
  url: string;
  text: string;
}

/**
 * Previews and downloads files. When `listKey` changes, the open file closes and pending results
 * are ignored.
 */
export function useFileActions(listKey: string) {
  const { engine } = useWorkspace();
  const currentListKey = useRef<string | null>(null);
  const [pending, setPending] = useState<FileRowsState['pending']>(null);
  const [shown, setShown] = useState<OpenFile | null>(null);
  const [error, setError] = useState<string | null>(null);

  const address = shown?.url;
  // A blob URL keeps its data in memory until it is revoked. The cleanup runs when another file is
  // shown, the preview closes or the component goes away. Text files have no URL to free.
  useEffect(() => {
    if (address) return () => URL.revokeObjectURL(address);
  }, [address]);

  // The cleanup runs before the effect for the new key, so the reset can't wipe later results.
  // After unmounting, the ref stays null and matches no key.
  useEffect(() => {
    currentListKey.current = listKey;
    return () => {
      currentListKey.current = null;
      setPending(null);
      setShown(null);
      setError(null);
    };
  }, [listKey]);
  // Compares the key from the render in which the action began with the latest one in the ref.
  const isCurrent = () => currentListKey.current === listKey;

  async function run(action: FileAction, file: LibraryItem): Promise<void> {
    const { threadId, messageId, path = '', name } = file;
    if (!threadId || !messageId) return;
    const { blob, filename } = await downloadMessageFile(engine.api, threadId, messageId, path);
    if (action === 'download') {
      // There is no `isCurrent` check here: a download that was asked for is saved even if the
      // list has changed meanwhile. A name such as `a/b:c.txt` is saved as `a-b-c.txt`.
      saveBlob(blob, sanitizeFileName(name || filename));
      return;
    }
    const kind = previewKindOf(file.name, blob.type);
    const text = kind === 'text' ? (await blob.text()).slice(0, MAX_TEXT_LENGTH) : '';
    // Must come before `createObjectURL`. A URL made for an outdated list would never reach
    // `shown`, and nothing would revoke it.
    if (!isCurrent()) return;
    if (kind === 'none') setError(translate('Просмотр этого формата недоступен. Скачайте файл.'));
    else setShown({ file, url: kind === 'image' ? URL.createObjectURL(blob) : '', text });
  }

  async function open(action: FileAction, file: LibraryItem): Promise<void> {
    setPending({ action, file });
    setError(null);
    // Turns a rejection into its text, so `open` itself doesn't reject for a failed download. A
    // format without preview counts as success here, and the message set by `run` stays.
    const problem = await run(action, file).then(() => null, engineErrorText);
    if (!isCurrent()) return;
    if (problem) setError(problem);
    setPending(null);
  }

  return { pending, shown, error, open, closeShown: () => setShown(null) };
}
