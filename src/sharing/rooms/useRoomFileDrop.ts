import type { ClipboardEvent } from 'react';
import { getPastedFiles } from '../../shell/kit/pastedFiles';
import { useFileDrop } from '../../shell/kit/useFileDrop';
import { addRoomDraftFiles } from './chat/roomDraftFiles';

/** Adds files that are dropped or pasted into a room to the next message. */
export function useRoomFileDrop(roomId: string) {
  const { handlers } = useFileDrop((files) => addRoomDraftFiles(roomId, files));
  return {
    ...handlers,
    onPaste(event: ClipboardEvent) {
      const files = getPastedFiles(event.clipboardData);
      if (files.length === 0) return;
      event.preventDefault();
      addRoomDraftFiles(roomId, files);
    },
  };
}
