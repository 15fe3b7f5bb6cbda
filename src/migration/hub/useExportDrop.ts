import { useFileDrop } from '../../shell/kit/useFileDrop';
import { packFolder } from './packFolder';

/** Takes an export that is dropped, also one that the browser has unpacked into a folder. What is
 * dropped from another page may hold no file. */
export const useExportDrop = (
  onExport: (file: File | Promise<File>) => void,
  onNothing = () => {},
) =>
  useFileDrop(
    ([file]) => (file ? onExport(file) : onNothing()),
    (folder) => {
      const packed = packFolder(folder);
      // The window that says why it failed may still be on its way.
      packed.catch(() => {});
      onExport(packed);
    },
  );
