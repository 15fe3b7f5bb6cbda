import { useFileDrop } from '../../chat/screen/useFileDrop';
import { packFolder } from './packFolder';
import { useHoldPage } from './useHoldPage';

/** Takes an export that is dropped, also one that the browser has unpacked into a folder. */
export function useExportDrop(onExport: (file: File | Promise<File>) => void) {
  useHoldPage();
  return useFileDrop(
    ([file]) => file && onExport(file),
    (folder) => onExport(packFolder(folder)),
  );
}
