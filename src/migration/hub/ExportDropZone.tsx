import type { ReactNode } from 'react';
import { useExportDrop } from './useExportDrop';
import './ExportDropZone.css';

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
