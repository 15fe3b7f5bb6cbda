import { createCipheriv } from 'node:crypto';
import { connect, type Socket } from 'node:net';
import { Refusal } from '../../base/http/refusal';
import { patient } from '../../base/patience';
import { ByteReader } from './byteReader';

/** A desktop that shares its screen by VNC. */
export interface Desktop {
  host: string;
  port: number;
  password?: string | undefined;
}

/** A line on which the engine has signed in, and whose viewer speaks next. */
export interface DesktopLine {
  socket: Socket;
  reader: ByteReader;
}

const PATIENCE = patient(8000);
const NO_PASSWORD = 1;
const PASSWORD = 2;

const refuse = (code: string, message: string) => new Refusal(502, code, message);

const reverseBits = (byte: number): number =>
  Number.parseInt(byte.toString(2).padStart(8, '0').split('').reverse().join(''), 2);

/** The password locks the desktop's challenge by DES, each byte of the key read backwards. */
export function answerChallenge(challenge: Buffer, password: string): Buffer {
  const key = Buffer.alloc(8);
  Buffer.from(password, 'latin1').copy(key, 0, 0, 8);
  const turned = Buffer.from(key.map(reverseBits));
  // Three times the same key is plain DES, which Node no longer offers by its name.
  const cipher = createCipheriv('des-ede3', Buffer.concat([turned, turned, turned]), null);
  cipher.setAutoPadding(false);
  return Buffer.concat([cipher.update(challenge), cipher.final()]);
}

async function readReason(reader: ByteReader): Promise<string> {
  const length = Math.min((await reader.read(4)).readUInt32BE(), 1000);
  return (await reader.read(length)).toString('latin1');
}

/** Which of the offered ways in the engine takes. */
async function chooseSecurity(line: DesktopLine, minor: number, hasPassword: boolean) {
  const { reader, socket } = line;
  const isOld = minor < 7;
  const offered = isOld
    ? [(await reader.read(4)).readUInt32BE()].filter(Boolean)
    : [...(await reader.read((await reader.read(1)).readUInt8()))];
  if (offered.length === 0) throw refuse('desktop_refused', await readReason(reader));
  if (offered.includes(NO_PASSWORD)) {
    if (!isOld) socket.write(Buffer.from([NO_PASSWORD]));
    return NO_PASSWORD;
  }
  if (!offered.includes(PASSWORD)) {
    throw refuse(
      'desktop_unknown_sign_in',
      'The desktop wants a way of signing in not known here.',
    );
  }
  if (!hasPassword) throw refuse('desktop_needs_password', 'The desktop asks for a password.');
  if (!isOld) socket.write(Buffer.from([PASSWORD]));
  return PASSWORD;
}

async function signIn(line: DesktopLine, password = ''): Promise<void> {
  const { reader, socket } = line;
  const [, version] = /^RFB 003\.(\d{3})\n$/.exec((await reader.read(12)).toString()) ?? [];
  if (!version) throw refuse('not_a_desktop', 'Something else than VNC answers at this address.');
  const minor = Number(version) >= 8 ? 8 : Number(version) === 7 ? 7 : 3;
  socket.write(`RFB 003.00${minor}\n`);
  const way = await chooseSecurity(line, minor, password !== '');
  if (way === PASSWORD) socket.write(answerChallenge(await reader.read(16), password));
  else if (minor < 8) return;
  if ((await reader.read(4)).readUInt32BE() !== 0) {
    throw refuse('desktop_wrong_password', 'The desktop did not accept the password.');
  }
}

/** Reads `host:port`; a port alone is one of this computer, and 5900 the usual one. */
export function parseDesktopAddress(text: string): Desktop | null {
  const [, port] = /^(\d{1,5})$/.exec(text) ?? [];
  const address = port ? `127.0.0.1:${port}` : text;
  const url = URL.canParse(`vnc://${address}`) ? new URL(`vnc://${address}`) : null;
  if (!url?.hostname || url.host !== address.toLowerCase()) return null;
  return { host: url.hostname.replace(/^\[|\]$/g, ''), port: Number(url.port || 5900) };
}

/** Connects to a desktop and signs in. The password never leaves the engine in any other way. */
export async function openDesktop({ host, port, password }: Desktop): Promise<DesktopLine> {
  const socket = connect({ host, port, noDelay: true });
  const reader = new ByteReader();
  socket.on('data', (piece) => reader.push(piece));
  socket.on('close', () => reader.end());
  socket.on('error', () => {});
  socket.setTimeout(PATIENCE, () => socket.destroy());
  try {
    await signIn({ socket, reader }, password);
  } catch (failure) {
    socket.destroy();
    if (failure instanceof Refusal) throw failure;
    throw refuse('desktop_unreachable', 'The desktop does not answer.');
  }
  socket.setTimeout(0);
  return { socket, reader };
}
