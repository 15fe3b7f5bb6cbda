/*
 * Opens a VNC connection of its own, requests one full picture and turns it into a PNG. The
 * desktop may split the picture into rectangles and mix in other messages, so the loop copies
 * rectangles into `rows` until enough pixels have arrived. The socket is destroyed on success and
 * failure alike.
 */
import { createPacer } from '../../base/letOthersPass';
import { scaleTimeout } from '../../base/scaleTimeout';
import { encodePng } from '../simulated/landscapeImage';
import { type Desktop, openDesktop } from './openDesktop';

const TIMEOUT_MS = scaleTimeout(5000);
/** 32 bits per pixel in the order red, green, blue. */
const PIXEL_FORMAT = Buffer.from([
  0, 0, 0, 0, 32, 24, 0, 1, 0, 255, 0, 255, 0, 255, 0, 8, 16, 0, 0, 0,
]);
const RAW_ENCODING = Buffer.from([2, 0, 0, 1, 0, 0, 0, 0]);
const UPDATE = 0;
const COLOUR_MAP = 1;
const CLIPBOARD = 3;

/** Returns a PNG of the desktop, for clients without the live view. */
export async function takeScreenshot(desktop: Desktop): Promise<Buffer> {
  const { socket, reader } = await openDesktop(desktop);
  // `openDesktop` switches its own timeout off once signed in, so a silent desktop needs a new one
  // here.
  socket.setTimeout(TIMEOUT_MS, () => socket.destroy());
  try {
    // The 1 asks for a shared session, so that other viewers stay connected.
    socket.write(Buffer.from([1]));
    const head = await reader.read(24);
    const [width, height] = [head.readUInt16BE(0), head.readUInt16BE(2)];
    await reader.read(head.readUInt32BE(20));
    const request = Buffer.from([3, 0, 0, 0, 0, 0, 0, 0, 0, 0]);
    request.writeUInt16BE(width, 6);
    request.writeUInt16BE(height, 8);
    socket.write(Buffer.concat([PIXEL_FORMAT, RAW_ENCODING, request]));

    const pace = createPacer();
    // Each PNG row starts with a filter byte, left at 0 for "no filter". For 320 x 200 that makes
    // 961 * 200 bytes.
    const rows = Buffer.alloc((width * 3 + 1) * height);
    for (let missingPixels = width * height; missingPixels > 0; ) {
      const type = (await reader.read(1)).readUInt8();
      // The bodies of other messages must be read too, or the next type byte would be taken from
      // their middle.
      if (type === COLOUR_MAP) await reader.read((await reader.read(5)).readUInt16BE(3) * 6);
      if (type === CLIPBOARD) await reader.read((await reader.read(7)).readUInt32BE(3));
      if (type !== UPDATE) continue;
      for (let left = (await reader.read(3)).readUInt16BE(1); left > 0; left -= 1) {
        const rectangle = await reader.read(12);
        const [x, y, w, h] = [0, 2, 4, 6].map((at) => rectangle.readUInt16BE(at)) as [
          number,
          number,
          number,
          number,
        ];
        const pixels = await reader.read(w * h * 4);
        for (let row = 0; row < h; row += 1) {
          await pace();
          // With a width of 320, x = 10 and y = 2, the first row goes to 2 * 961 + 1 + 30 = 1953.
          const to = (y + row) * (width * 3 + 1) + 1 + x * 3;
          for (let column = 0; column < w; column += 1) {
            const from = (row * w + column) * 4;
            // Copies red, green and blue and leaves out the fourth byte.
            pixels.copy(rows, to + column * 3, from, from + 3);
          }
        }
        missingPixels -= w * h;
      }
    }
    return await encodePng(rows, width, height);
  } finally {
    socket.destroy();
  }
}
