import { useFileDrop } from '../../shell/kit/useFileDrop';
import { zipFolder } from './zipFolder';

/** Accepts a dropped export file or folder. Drops from other pages may contain no file. */
export const useExportDrop = (
  onExport: (file: File | Promise<File>) => void,
  onEmptyDrop = () => {},
) =>
  useFileDrop(
    ([file]) => (file ? onExport(file) : onEmptyDrop()),
    (folder) => {
      const packed = zipFolder(folder);
      // Avoids an unhandled rejection. The window that shows the error may not have loaded yet.
      packed.catch(() => {});
      onExport(packed);
    },
  );
