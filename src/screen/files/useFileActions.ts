import { useEffect, useState } from 'react';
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

async function readShown(file: LibraryItem, blob: Blob): Promise<ShownFile | null> {
  const kind = previewKindOf(file.name, blob.type);
  if (kind === 'none') return null;
  if (kind === 'image') return { file, url: URL.createObjectURL(blob), text: '' };
  return { file, url: '', text: (await blob.text()).slice(0, LONGEST_TEXT) };
}

export function useFileActions() {
  const { engine } = useWorkspace();
  const [pending, setPending] = useState<FileList['pending']>(null);
  const [shown, setShown] = useState<ShownFile | null>(null);
  const [error, setError] = useState<string | null>(null);

  const address = shown?.url;
  useEffect(() => {
    if (address) return () => URL.revokeObjectURL(address);
  }, [address]);

  async function run(action: FileAction, file: LibraryItem): Promise<void> {
    const { threadId, messageId, path = '', name } = file;
    if (!threadId || !messageId) return;
    const { blob, filename } = await downloadMessageFile(engine.api, threadId, messageId, path);
    if (action === 'download') {
      saveBlob(blob, plainFileName(name || filename));
      return;
    }
    const next = await readShown(file, blob);
    if (next) setShown(next);
    else setError(translate('Просмотр этого формата недоступен. Скачайте файл.'));
  }

  async function open(action: FileAction, file: LibraryItem): Promise<void> {
    setPending({ action, file });
    setError(null);
    await run(action, file).catch((failure) => setError(engineErrorText(failure)));
    setPending(null);
  }

  return { pending, shown, error, open, closeShown: () => setShown(null) };
}
