import { type DeviceStorage, readJson } from '../../engine/deviceStorage';
import { collect, isRecord } from '../../engine/records/coerce';
import type { OutboxInput } from './types';

const key = 'tolva-under-way-v1';

type UnderWay = OutboxInput & { sendId: string };

function readMessage(value: unknown): UnderWay | null {
  if (!isRecord(value)) return null;
  const texts = ['sendId', 'botId', 'threadId', 'text'];
  if (texts.some((name) => typeof value[name] !== 'string')) return null;
  const message = value as unknown as UnderWay;
  const attachments = message.attachments?.map((file) => ({ ...file, blob: new Blob() }));
  return { ...message, ...(attachments && { attachments }) };
}

/** The messages that this device was sending when its pages ended, and those it sends now. */
export const readUnderWay = (storage: DeviceStorage): UnderWay[] =>
  collect(readJson(storage, key), readMessage);

function write(storage: DeviceStorage, messages: UnderWay[]): boolean {
  if (messages.length > 0) return storage.write(key, JSON.stringify(messages));
  storage.remove(key);
  return true;
}

/**
 * Written before the send and in the same moment in which the text leaves the composer: whenever
 * the page ends, the message stands in exactly one place.
 */
export const keepUnderWay = (storage: DeviceStorage, message: UnderWay): boolean =>
  write(storage, [...readUnderWay(storage), message]);

export function dropUnderWay(storage: DeviceStorage, sendIds: string[]): void {
  const all = readUnderWay(storage);
  const left = all.filter((message) => !sendIds.includes(message.sendId));
  if (left.length !== all.length) write(storage, left);
}
