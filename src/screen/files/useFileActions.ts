import { useEffect, useRef, useState } from 'react';
import { saveBlob } from '../../content/saveFile';
import { downloadMessageFile } from '../../engine/endpoints/attachments';
import { engineErrorText } from '../../engine/errorTexts';
import type { LibraryItem } from '../../engine/records/workspaceTypes';
import { translate } from '../../i18n/translate';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { FileAction, FileList } from './FileRows';
import { plainFileName, previewKindOf } from './fileTree';

const LONGEST_TEXT = 100_000;

/** What is shown of a file: the address of a picture, or a text. */
export interface ShownFile {
  file: LibraryItem;
  url: string;
  text: string;
}

/** Looks at files and saves them. What was opened from one list ends with it. */
export function useFileActions(list: string) {
  const { engine } = useWorkspace();
  const openList = useRef<string | null>(null);
  const [pending, setPending] = useState<FileList['pending']>(null);
  const [shown, setShown] = useState<ShownFile | null>(null);
  const [error, setError] = useState<string | null>(null);

  const address = shown?.url;
  useEffect(() => {
    if (address) return () => URL.revokeObjectURL(address);
  }, [address]);

  useEffect(() => {
    openList.current = list;
    return () => {
      openList.current = null;
      setPending(null);
      setShown(null);
      setError(null);
    };
  }, [list]);
  const isCurrent = () => openList.current === list;

  async function run(action: FileAction, file: LibraryItem): Promise<void> {
    const { threadId, messageId, path = '', name } = file;
    if (!threadId || !messageId) return;
    const { blob, filename } = await downloadMessageFile(engine.api, threadId, messageId, path);
    if (action === 'download') {
      saveBlob(blob, plainFileName(name || filename));
      return;
    }
    const kind = previewKindOf(file.name, blob.type);
    const text = kind === 'text' ? (await blob.text()).slice(0, LONGEST_TEXT) : '';
    if (!isCurrent()) return;
    if (kind === 'none') setError(translate('Просмотр этого формата недоступен. Скачайте файл.'));
    else setShown({ file, url: kind === 'image' ? URL.createObjectURL(blob) : '', text });
  }

  async function open(action: FileAction, file: LibraryItem): Promise<void> {
    setPending({ action, file });
    setError(null);
    const problem = await run(action, file).then(() => null, engineErrorText);
    if (!isCurrent()) return;
    if (problem) setError(problem);
    setPending(null);
  }

  return { pending, shown, error, open, closeShown: () => setShown(null) };
}
