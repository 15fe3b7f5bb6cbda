import type { ByteReader } from './byteReader';

export interface ViewerMessage {
  bytes: Buffer;
  /** It changes something on the desktop: only the holder's may pass. */
  isInput: boolean;
}

const MOST_CLIPBOARD = 1024 * 1024;

/** How many bytes follow the first one. */
const following: Record<number, number> = { 0: 19, 3: 9, 4: 7, 150: 9, 250: 3 };
const harmless = new Set([0, 2, 3, 150, 248]);

async function readFollowing(reader: ByteReader, type: number): Promise<Buffer> {
  const fixed = following[type];
  if (fixed !== undefined) return reader.read(fixed);
  const then = async (head: Buffer, length: number) =>
    Buffer.concat([head, await reader.read(length)]);
  switch (type) {
    case 2: {
      const head = await reader.read(3);
      return then(head, 4 * head.readUInt16BE(1));
    }
    case 5: {
      // The highest bit tells of further buttons in a byte of their own.
      const head = await reader.read(5);
      return head.readUInt8() & 0x80 ? then(head, 1) : head;
    }
    case 6: {
      // A negative length marks a clipboard of several formats.
      const head = await reader.read(7);
      const length = Math.abs(head.readInt32BE(3));
      if (length > MOST_CLIPBOARD) throw new Error('The clipboard is too large.');
      return then(head, length);
    }
    case 248: {
      const head = await reader.read(8);
      return then(head, head.readUInt8(7));
    }
    case 251: {
      const head = await reader.read(7);
      return then(head, 16 * head.readUInt8(5));
    }
    case 255: {
      const head = await reader.read(1);
      if (head.readUInt8() === 0) return then(head, 10);
    }
  }
  throw new Error(`A viewer sent a message of the unknown kind ${type}.`);
}

/** The next message of a viewer. One of unknown length ends the line: all after it would be noise. */
export async function readViewerMessage(reader: ByteReader): Promise<ViewerMessage> {
  const type = await reader.read(1);
  const rest = await readFollowing(reader, type.readUInt8());
  return { bytes: Buffer.concat([type, rest]), isInput: !harmless.has(type.readUInt8()) };
}
