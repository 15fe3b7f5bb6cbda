import { type DeviceStorage, readJson } from '../../../engine/deviceStorage';
import { asRecord } from '../../../engine/records/coerce';
import type { EngineOutside } from '../outside';
import type { Selection } from '../types';

const key = 'tolva-open-thread';
/** On the device: the thread of the second pane. */
export const paneKey = 'tolva.split70.pane';

function readSelection(storage: DeviceStorage, from: string): Selection | null {
  const { botId, threadId } = asRecord(readJson(storage, from));
  return typeof botId === 'string' && typeof threadId === 'string' ? { botId, threadId } : null;
}

/** The thread that this tab showed before it was loaded anew. */
export const readOpenThread = (tab: DeviceStorage) => readSelection(tab, key);

/** The threads that stood side by side then, each with its bot. */
export const readOpened = ({ tab, device }: EngineOutside): Map<string, string> =>
  new Map(
    [readSelection(device, paneKey), readOpenThread(tab)].flatMap((open) =>
      open ? [[open.threadId, open.botId]] : [],
    ),
  );

export const saveOpenThread = (selection: Selection, storage: DeviceStorage) =>
  storage.write(key, JSON.stringify(selection));
