/*
 * Shows what was sent with a room message: pictures as thumbnails that open in the side panel,
 * anything else as a download button. Each file's path is derived from the room, the message and
 * its position, and serves for the thumbnail, the preview and the download alike.
 */
import { Download } from 'lucide-react';
import { useState } from 'react';
import { saveBlob } from '../../../content/saveFile';
import { roomFilePath } from '../../../engine/endpoints/rooms';
import type { RoomFile, RoomMessage } from '../../../engine/records/roomTypes';
import { Button } from '../../../shell/kit/Button';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { sidePanel } from '../../../shell/stores/sidePanel';
import { useRoomAction } from '../useRoomAction';
import './RoomFiles.css';

function SentFile({ path, name, isPicture }: RoomFile & { path: string }) {
  const { engine } = useWorkspace();
  const { isBusy, run } = useRoomAction();
  // Set when the thumbnail fails to load; the picture then falls back to the download button.
  const [isBroken, setIsBroken] = useState(false);
  // Fetches the content through the engine's API and saves it under the file's own name. The side
  // panel gets this same function for its download.
  const save = () => run(async () => saveBlob((await engine.api.requestBlob(path)).blob, name));
  if (isPicture && !isBroken) {
    return (
      <button
        type="button"
        title={name}
        onClick={() =>
          sidePanel.showSidePanelPreview({ kind: 'image', src: path, name, download: save })
        }
      >
        <img src={path} alt={name} loading="lazy" onError={() => setIsBroken(true)} />
      </button>
    );
  }
  return (
    <Button size="sm" disabled={isBusy} title={name} data-r20a-file="" onClick={save}>
      <Download aria-hidden="true" />
      <span>{name}</span>
    </Button>
  );
}

interface RoomFilesProps {
  roomId: string;
  message: RoomMessage;
}

/**
 * Shows the pictures attached to a room message, and a download button for every other file.
 */
export function RoomFiles({ roomId, message }: RoomFilesProps) {
  // The index is part of the path, so the files must keep the order in which the message lists
  // them; filtering them here would make paths point to other files.
  return (
    <ul className="r20a-files">
      {message.files.map((file, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: files are identified by their position
        <li key={index}>
          <SentFile {...file} path={roomFilePath(roomId, message.id, index)} />
        </li>
      ))}
    </ul>
  );
}
