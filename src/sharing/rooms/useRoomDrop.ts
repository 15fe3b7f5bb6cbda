import type { ClipboardEvent } from 'react';
import { useFileDrop } from '../../shell/kit/useFileDrop';
import { addFiles } from './chat/roomFiles';

/** Takes the files that are dropped or pasted into a room. */
export function useRoomDrop(roomId: string) {
  const { handlers } = useFileDrop((files) => addFiles(roomId, files));
  return {
    ...handlers,
    onPaste({ clipboardData: { files, types } }: ClipboardEvent) {
      // Tables and documents bring a picture of their text along.
      if (files.length > 0 && !types.includes('text/plain')) addFiles(roomId, [...files]);
    },
  };
}
