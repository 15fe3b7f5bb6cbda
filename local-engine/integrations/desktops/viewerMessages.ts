import type { ByteReader } from './byteReader';

export interface ViewerMessage {
  bytes: Buffer;
  /**
   * Whether the message changes something on the desktop. Only the viewer in control may send it.
   */
  isInput: boolean;
}

const MAX_CLIPBOARD_BYTES = 1024 * 1024;

/** Length of the message after its type byte, for types with a fixed length. */
const fixedLengths: Record<number, number> = { 0: 19, 3: 9, 4: 7, 150: 9, 250: 3 };
const readOnlyTypes = new Set([0, 2, 3, 150, 248]);

async function readBody(reader: ByteReader, type: number): Promise<Buffer> {
  const fixed = fixedLengths[type];
  if (fixed !== undefined) return reader.read(fixed);
  const readMore = async (head: Buffer, length: number) =>
    Buffer.concat([head, await reader.read(length)]);
  switch (type) {
    case 2: {
      const head = await reader.read(3);
      return readMore(head, 4 * head.readUInt16BE(1));
    }
    case 5: {
      // A pointer event. If the highest bit is set, one more byte with further buttons follows.
      const head = await reader.read(5);
      return head.readUInt8() & 0x80 ? readMore(head, 1) : head;
    }
    case 6: {
      // The text of the clipboard. A negative length marks the extended form with several
      // formats.
      const head = await reader.read(7);
      const length = Math.abs(head.readInt32BE(3));
      if (length > MAX_CLIPBOARD_BYTES) throw new Error('The clipboard is too large.');
      return readMore(head, length);
    }
    case 248: {
      const head = await reader.read(8);
      return readMore(head, head.readUInt8(7));
    }
    case 251: {
      const head = await reader.read(7);
      return readMore(head, 16 * head.readUInt8(5));
    }
    case 255: {
      const head = await reader.read(1);
      if (head.readUInt8() === 0) return readMore(head, 10);
    }
  }
  throw new Error(`A viewer sent a message of the unknown kind ${type}.`);
}

/**
 * Reads the next message of a viewer. Throws for unknown types, because their length is unknown
 * and everything after them could not be parsed.
 */
export async function readViewerMessage(reader: ByteReader): Promise<ViewerMessage> {
  const type = await reader.read(1);
  const rest = await readBody(reader, type.readUInt8());
  return { bytes: Buffer.concat([type, rest]), isInput: !readOnlyTypes.has(type.readUInt8()) };
}
