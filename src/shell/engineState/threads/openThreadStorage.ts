import { type DeviceStorage, readJson } from '../../../engine/deviceStorage';
import { asRecord } from '../../../engine/records/coerce';
import type { EngineEnvironment } from '../environment';
import type { Selection } from '../types';

const key = 'tolva-open-thread';
/** The device storage key for the thread of the second pane. */
export const secondPaneKey = 'tolva.split70.pane';

function readSelection(storage: DeviceStorage, from: string): Selection | null {
  const { botId, threadId } = asRecord(readJson(storage, from));
  return typeof botId === 'string' && typeof threadId === 'string' ? { botId, threadId } : null;
}

/** The thread that this tab showed before it was reloaded. */
export const readOpenThread = (tab: DeviceStorage) => readSelection(tab, key);

/** The threads that were open side by side before the reload, with their bot ids. */
export const readOpenThreads = ({ tab, device }: EngineEnvironment): Map<string, string> =>
  new Map(
    [readSelection(device, secondPaneKey), readOpenThread(tab)].flatMap((open) =>
      open ? [[open.threadId, open.botId]] : [],
    ),
  );

export const saveOpenThread = (selection: Selection, storage: DeviceStorage) =>
  storage.write(key, JSON.stringify(selection));
