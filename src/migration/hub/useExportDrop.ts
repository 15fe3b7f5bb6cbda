import { useFileDrop } from '../../shell/kit/useFileDrop';
import { zipFolder } from './zipFolder';

/**
 * Accepts a dropped export file or folder. Calls `onEmptyDrop` if no file was dropped, for
 * example only a text from another page.
 */
export const useExportDrop = (
  onExport: (file: File | Promise<File>) => void,
  onEmptyDrop = () => {},
) =>
  useFileDrop(
    ([file]) => (file ? onExport(file) : onEmptyDrop()),
    (folder) => {
      const packed = zipFolder(folder);
      // The window that shows this error may still be loading. Until then, the browser would
      // report the error as unhandled.
      packed.catch(() => {});
      onExport(packed);
    },
  );
