import { useCallback, useEffect, useRef, useState } from 'react';
import { translate } from '../../../i18n/translate';
import { listFolder, uploadToFolder } from '../packagesApi';
import type { SharedFolderEntry } from '../sharedFolderEntries';

const MAX_UPLOADS = 10;

/** Browses the shared folder of a computer and uploads files to it. */
export function useSharedFolder(computerId: string) {
  const [path, setPath] = useState('');
  const [entries, setEntries] = useState<SharedFolderEntry[] | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [note, setNote] = useState<string | null>(null);
  const [isUploading, setUploading] = useState(false);
  /** Numbers the requests, so that only the response to the latest one is used. */
  const requestCount = useRef(0);
  const currentPath = useRef(path);

  const load = useCallback(
    async (folder: string) => {
      requestCount.current += 1;
      const request = requestCount.current;
      const found = await listFolder(computerId, folder).catch(() => null);
      if (request !== requestCount.current) return;
      setEntries(found ?? []);
      setError(found ? null : translate('Папка сейчас недоступна. Проверь, что компьютер в сети.'));
    },
    [computerId],
  );
  useEffect(() => {
    currentPath.current = path;
    setEntries(null);
    setNote(null);
    void load(path);
    return () => {
      requestCount.current += 1;
    };
  }, [load, path]);

  /** Uploads the files one by one. A failed upload does not stop the others. */
  async function upload(files: File[]): Promise<void> {
    if (files.length === 0 || isUploading) return;
    setUploading(true);
    setNote(null);
    let sent = 0;
    for (const file of files.slice(0, MAX_UPLOADS)) {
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
    // The user may have opened another folder meanwhile.
    await load(currentPath.current);
  }

  /** Reloads the folder if it is already open. */
  const open = (folder: string) => (folder === path ? void load(path) : setPath(folder));

  return { path, open, entries, error, note, isUploading, upload };
}
