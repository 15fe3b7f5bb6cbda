import { useEffect } from 'react';
import { useFileDrop } from '../../chat/screen/useFileDrop';
import { packFolder } from './packFolder';

const hold = (event: Event) => event.preventDefault();

/** A file that is dropped beside its place would else be opened by the browser, in place of us. */
function useHoldPage(): void {
  useEffect(() => {
    const end = new AbortController();
    for (const name of ['dragover', 'drop']) {
      window.addEventListener(name, hold, { signal: end.signal });
    }
    return () => end.abort();
  }, []);
}

/** Takes an export that is dropped, also one that the browser has unpacked into a folder. */
export function useExportDrop(onExport: (file: File | Promise<File>) => void) {
  useHoldPage();
  return useFileDrop(
    ([file]) => file && onExport(file),
    (folder) => onExport(packFolder(folder)),
  );
}
