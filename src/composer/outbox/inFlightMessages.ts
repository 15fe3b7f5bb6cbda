import { type DeviceStorage, readJson } from '../../engine/deviceStorage';
import { collect, isRecord } from '../../engine/records/coerce';
import type { OutboxInput } from './types';

const key = 'tolva-under-way-v1';

type InFlightMessage = OutboxInput & { sendId: string };

function parseMessage(value: unknown): InFlightMessage | null {
  if (!isRecord(value)) return null;
  const texts = ['sendId', 'botId', 'threadId', 'text'];
  if (texts.some((name) => typeof value[name] !== 'string')) return null;
  const message = value as unknown as InFlightMessage;
  const attachments = message.attachments?.map((file) => ({ ...file, blob: new Blob() }));
  return { ...message, ...(attachments && { attachments }) };
}

/**
 * Returns the messages that are being sent, and those that were being sent when an earlier page
 * closed.
 */
export const readInFlightMessages = (storage: DeviceStorage): InFlightMessage[] =>
  collect(readJson(storage, key), parseMessage);

function writeMessages(storage: DeviceStorage, messages: InFlightMessage[]): boolean {
  if (messages.length > 0) return storage.write(key, JSON.stringify(messages));
  storage.remove(key);
  return true;
}

/**
 * Saves a message before it is sent. The write is synchronous and happens together with clearing
 * the composer, so the message is never lost or stored twice, whenever the page closes.
 */
export const saveInFlightMessage = (storage: DeviceStorage, message: InFlightMessage): boolean =>
  writeMessages(storage, [...readInFlightMessages(storage), message]);

export function removeInFlightMessages(storage: DeviceStorage, sendIds: string[]): void {
  const all = readInFlightMessages(storage);
  const remaining = all.filter((message) => !sendIds.includes(message.sendId));
  if (remaining.length !== all.length) writeMessages(storage, remaining);
}
