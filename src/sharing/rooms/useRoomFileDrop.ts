import type { ClipboardEvent } from 'react';
import { useFileDrop } from '../../shell/kit/useFileDrop';
import { addRoomDraftFiles } from './chat/roomDraftFiles';

/** Adds files that are dropped or pasted into a room to the next message. */
export function useRoomFileDrop(roomId: string) {
  const { handlers } = useFileDrop((files) => addRoomDraftFiles(roomId, files));
  return {
    ...handlers,
    onPaste({ clipboardData: { files, types } }: ClipboardEvent) {
      // Text copied from tables and documents also contains a picture of the text, which is not a
      // file to send.
      if (files.length > 0 && !types.includes('text/plain')) addRoomDraftFiles(roomId, [...files]);
    },
  };
}
