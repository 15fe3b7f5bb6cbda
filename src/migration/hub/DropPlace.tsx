import type { ReactNode } from 'react';
import { useExportDrop } from './useExportDrop';
import './DropPlace.css';

interface DropPlaceProps {
  onExport: (file: File | Promise<File>) => void;
  children: ReactNode;
}

/** For people who drop their export before they have said where it comes from. */
export function DropPlace({ onExport, children }: DropPlaceProps) {
  const drop = useExportDrop(onExport);
  return (
    <div className={drop.isDragged ? 'seq82-place is-drag' : 'seq82-place'} {...drop.handlers}>
      {children}
    </div>
  );
}
