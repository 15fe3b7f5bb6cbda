import { useFileDrop } from '../../shell/kit/useFileDrop';
import { packFolder } from './packFolder';

/** Takes an export that is dropped, also one that the browser has unpacked into a folder. */
export const useExportDrop = (onExport: (file: File | Promise<File>) => void) =>
  useFileDrop(
    ([file]) => file && onExport(file),
    (folder) => onExport(packFolder(folder)),
  );
