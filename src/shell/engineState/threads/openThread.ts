import { type DeviceStorage, readJson } from '../../../engine/deviceStorage';
import { asRecord } from '../../../engine/records/coerce';
import type { Selection } from '../types';

const key = 'tolva-open-thread';

/** The thread that this tab showed before it was loaded anew. */
export function readOpenThread(storage: DeviceStorage): Selection | null {
  const { botId, threadId } = asRecord(readJson(storage, key));
  return typeof botId === 'string' && typeof threadId === 'string' ? { botId, threadId } : null;
}

export const saveOpenThread = (selection: Selection, storage: DeviceStorage) =>
  storage.write(key, JSON.stringify(selection));
