import { type DragEvent, useState } from 'react';

const hasFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files');

/**
 * Accepts files that are dragged over a screen. Child elements fire enter and leave events too,
 * so these are counted. A dropped folder goes to `onFolder` if that is given.
 */
export function useFileDrop(
  onFiles: (files: File[]) => void,
  onFolder?: (folder: FileSystemDirectoryEntry) => void,
) {
  const [depth, setDepth] = useState(0);
  const take = (change: (event: DragEvent) => void) => (event: DragEvent) => {
    if (!hasFiles(event)) return;
    event.preventDefault();
    change(event);
  };
  return {
    isDragged: depth > 0,
    handlers: {
      onDragEnter: take(() => setDepth((count) => count + 1)),
      onDragOver: take(({ dataTransfer }) => {
        dataTransfer.dropEffect = 'copy';
      }),
      onDragLeave: take(() => setDepth((count) => Math.max(0, count - 1))),
      onDrop: take(({ dataTransfer }) => {
        setDepth(0);
        const entry = dataTransfer.items[0]?.webkitGetAsEntry?.();
        if (onFolder && entry?.isDirectory) onFolder(entry as FileSystemDirectoryEntry);
        else onFiles([...dataTransfer.files]);
      }),
    },
  };
}
