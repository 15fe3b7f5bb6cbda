import { useCallback, useEffect, useRef, useState } from 'react';
import { translate } from '../../../i18n/translate';
import type { SharedFolderEntry } from '../folderRecords';
import { listFolder, uploadToFolder } from '../packagesApi';

const MOST_AT_ONCE = 10;

/** One folder after the other of what a computer shares, and the way to add to it. */
export function useSharedFolder(computerId: string) {
  const [path, setPath] = useState('');
  const [entries, setEntries] = useState<SharedFolderEntry[] | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [note, setNote] = useState<string | null>(null);
  const [isUploading, setUploading] = useState(false);
  /** Only the answer to the latest question counts. */
  const asked = useRef(0);
  const shown = useRef(path);

  const load = useCallback(
    async (folder: string) => {
      asked.current += 1;
      const turn = asked.current;
      const found = await listFolder(computerId, folder).catch(() => null);
      if (turn !== asked.current) return;
      setEntries(found ?? []);
      setError(found ? null : translate('Папка сейчас недоступна. Проверь, что компьютер в сети.'));
    },
    [computerId],
  );
  useEffect(() => {
    shown.current = path;
    setEntries(null);
    setNote(null);
    void load(path);
    return () => {
      asked.current += 1;
    };
  }, [load, path]);

  /** Sends one file after the other; one that fails does not stop the next. */
  async function upload(files: File[]): Promise<void> {
    if (files.length === 0 || isUploading) return;
    setUploading(true);
    setNote(null);
    let sent = 0;
    for (const file of files.slice(0, MOST_AT_ONCE)) {
      await uploadToFolder(computerId, path, file).then(
        () => {
          sent += 1;
        },
        () => {},
      );
    }
    setUploading(false);
    setNote(
      sent === files.length
        ? translate('Загружено: {value0}', { value0: sent })
        : translate('Загружено {value0} из {value1}. Остальные попробуй ещё раз.', {
            value0: sent,
            value1: files.length,
          }),
    );
    // The user may have gone on to another folder.
    await load(shown.current);
  }

  /** Pressing the open folder looks for what the bot has added to it. */
  const open = (folder: string) => (folder === path ? void load(path) : setPath(folder));

  return { path, open, entries, error, note, isUploading, upload };
}
