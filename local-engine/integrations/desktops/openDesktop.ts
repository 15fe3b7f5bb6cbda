import { createCipheriv } from 'node:crypto';
import { connect, type Socket } from 'node:net';
import { ApiError } from '../../base/http/apiError';
import { scaleTimeout } from '../../base/scaleTimeout';
import { ByteReader } from './byteReader';

/** A desktop that shares its screen over VNC. */
export interface Desktop {
  host: string;
  port: number;
  password?: string | undefined;
}

/**
 * A VNC connection on which the engine has already signed in. The viewer continues it with its
 * first message.
 */
export interface DesktopConnection {
  socket: Socket;
  reader: ByteReader;
}

const TIMEOUT_MS = scaleTimeout(8000);
const NO_PASSWORD = 1;
const PASSWORD = 2;

const refuse = (code: string, message: string) => new ApiError(502, code, message);

const reverseBits = (byte: number): number =>
  Number.parseInt(byte.toString(2).padStart(8, '0').split('').reverse().join(''), 2);

/**
 * VNC authentication: the challenge is encrypted with DES, and the bits of each byte of the key
 * are reversed.
 */
export function encryptChallenge(challenge: Buffer, password: string): Buffer {
  const key = Buffer.alloc(8);
  Buffer.from(password, 'latin1').copy(key, 0, 0, 8);
  const reversedKey = Buffer.from(key.map(reverseBits));
  // Triple DES with three equal keys is the same as DES, which Node.js no longer offers.
  const cipher = createCipheriv(
    'des-ede3',
    Buffer.concat([reversedKey, reversedKey, reversedKey]),
    null,
  );
  cipher.setAutoPadding(false);
  return Buffer.concat([cipher.update(challenge), cipher.final()]);
}

async function readReason(reader: ByteReader): Promise<string> {
  const length = Math.min((await reader.read(4)).readUInt32BE(), 1000);
  return (await reader.read(length)).toString('latin1');
}

async function chooseSecurity(connection: DesktopConnection, minor: number, hasPassword: boolean) {
  const { reader, socket } = connection;
  const isBefore37 = minor < 7;
  const offered = isBefore37
    ? [(await reader.read(4)).readUInt32BE()].filter(Boolean)
    : [...(await reader.read((await reader.read(1)).readUInt8()))];
  if (offered.length === 0) throw refuse('desktop_refused', await readReason(reader));
  if (offered.includes(NO_PASSWORD)) {
    if (!isBefore37) socket.write(Buffer.from([NO_PASSWORD]));
    return NO_PASSWORD;
  }
  if (!offered.includes(PASSWORD)) {
    throw refuse(
      'desktop_unknown_sign_in',
      'The desktop requires a way of signing in that Tolva does not support.',
    );
  }
  if (!hasPassword) throw refuse('desktop_needs_password', 'The desktop asks for a password.');
  if (!isBefore37) socket.write(Buffer.from([PASSWORD]));
  return PASSWORD;
}

async function signIn(connection: DesktopConnection, password = ''): Promise<void> {
  const { reader, socket } = connection;
  const [, version] = /^RFB 003\.(\d{3})\n$/.exec((await reader.read(12)).toString()) ?? [];
  if (!version) throw refuse('not_a_desktop', 'Something other than VNC answers at this address.');
  const minor = Number(version) >= 8 ? 8 : Number(version) === 7 ? 7 : 3;
  socket.write(`RFB 003.00${minor}\n`);
  const securityType = await chooseSecurity(connection, minor, password !== '');
  if (securityType === PASSWORD) socket.write(encryptChallenge(await reader.read(16), password));
  else if (minor < 8) return;
  if ((await reader.read(4)).readUInt32BE() !== 0) {
    throw refuse('desktop_wrong_password', 'The desktop did not accept the password.');
  }
}

/** Parses `host:port`. A port alone means this computer; the default port is 5900. */
export function parseDesktopAddress(text: string): Desktop | null {
  const [, port] = /^(\d{1,5})$/.exec(text) ?? [];
  const address = port ? `127.0.0.1:${port}` : text;
  const url = URL.canParse(`vnc://${address}`) ? new URL(`vnc://${address}`) : null;
  if (!url?.hostname || url.host !== address.toLowerCase()) return null;
  return { host: url.hostname.replace(/^\[|\]$/g, ''), port: Number(url.port || 5900) };
}

/**
 * Connects to a desktop and signs in. The password is only sent in encrypted form and never
 * reaches the client.
 */
export async function openDesktop({ host, port, password }: Desktop): Promise<DesktopConnection> {
  const socket = connect({ host, port, noDelay: true });
  const reader = new ByteReader(socket);
  socket.on('data', (piece) => reader.push(piece));
  socket.on('close', () => reader.end());
  socket.on('error', () => {});
  socket.setTimeout(TIMEOUT_MS, () => socket.destroy());
  try {
    await signIn({ socket, reader }, password);
  } catch (failure) {
    socket.destroy();
    if (failure instanceof ApiError) throw failure;
    throw refuse('desktop_unreachable', 'The desktop does not answer.');
  }
  socket.setTimeout(0);
  return { socket, reader };
}
