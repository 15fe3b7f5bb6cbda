import type { ReactNode } from 'react';
import { useFileDrop } from '../../shell/kit/useFileDrop';
import { zipFolder } from './zipFolder';
import './ExportDropZone.css';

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

interface ExportDropZoneProps {
  onExport: (file: File | Promise<File>) => void;
  children: ReactNode;
}

/** Accepts an export that is dropped before the user has selected its platform. */
export function ExportDropZone({ onExport, children }: ExportDropZoneProps) {
  const drop = useExportDrop(onExport);
  return (
    <div className={drop.isDragged ? 'seq82-place is-drag' : 'seq82-place'} {...drop.handlers}>
      {children}
    </div>
  );
}
