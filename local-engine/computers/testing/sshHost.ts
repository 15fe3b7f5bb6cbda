/*
 * Runs a real SSH server on the loopback address for tests, with a temporary folder as the
 * starting point of its commands and file paths. Starting it writes the user's private key into
 * that folder and then listens; a login must show the matching public key. A session then either
 * runs a shell command or answers the SFTP requests for whole files and folder listings. Whoever
 * starts a host has to remove it, which ends the connections and deletes the folder.
 */
import { spawn } from 'node:child_process';
import {
  closeSync,
  fstatSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readSync,
  rmSync,
  statSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import ssh2, { type Connection, type Session, type SFTPWrapper } from 'ssh2';

const { generateKeyPairSync, parseKey, sftp } = ssh2.utils;

const newKey = () => generateKeyPairSync('ed25519');

/** A small SSH server with a folder of its own, where commands really run. */
export class SshHost {
  readonly folder = mkdtempSync(join(tmpdir(), 'ssh-host-'));
  readonly keyPath = join(this.folder, 'key');
  /**
   * Zero lets the system choose a free port at the first `listen`. The chosen one is kept, so a
   * later server returns at the same address.
   */
  port = 0;
  private readonly userKey = newKey();
  private server = this.makeServer();
  private readonly lines = new Set<Connection>();

  static async start(): Promise<SshHost> {
    const host = new SshHost();
    // Readable by its owner alone, as OpenSSH demands of private keys. The file lies in the served
    // folder, so a listing of that folder shows “key” as well.
    writeFileSync(host.keyPath, host.userKey.private, { mode: 0o600 });
    await host.listen();
    return host;
  }

  /** The fields with which a user adds it. */
  get fields() {
    const { port, keyPath } = this;
    const place = { label: 'Workshop', host: '127.0.0.1', port, username: 'ann' };
    return { ...place, authType: 'key_path', keyPath };
  }

  /** As if somebody else answered at its address. */
  async changeHostKey(): Promise<void> {
    // The old server must have let go of the port before the new one can take it. The user's key
    // stays the same, so only the host key differs afterwards.
    await this.sleep();
    this.server = this.makeServer();
    await this.listen();
  }

  async sleep(): Promise<void> {
    // `close` calls back only when no connection is left, so open lines are ended first. An error
    // given to the callback resolves the promise too, which lets `remove` follow an earlier
    // `sleep`.
    for (const line of this.lines) line.end();
    await new Promise((done) => this.server.close(done));
  }

  async remove(): Promise<void> {
    await this.sleep();
    rmSync(this.folder, { recursive: true, force: true });
  }

  private async listen(): Promise<void> {
    await new Promise<void>((done) => this.server.listen(this.port, '127.0.0.1', done));
    this.port = (this.server.address() as AddressInfo).port;
  }

  private makeServer() {
    return new ssh2.Server({ hostKeys: [newKey().private] }, (line) => {
      this.lines.add(line);
      // Without a listener, Node would throw the error of a broken connection and end the test
      // process.
      line.on('error', () => {});
      line.on('close', () => this.lines.delete(line));
      line.on('authentication', (request) => {
        const known = parseKey(this.userKey.public);
        if (known instanceof Error) throw known;
        // The method is compared first because only a public key request has a `key`. Other
        // attempts are told that “publickey” is the way to go on.
        const isKnown =
          request.method === 'publickey' &&
          request.username === 'ann' &&
          request.key.data.equals(known.getPublicSSH());
        if (isKnown) request.accept();
        else request.reject(['publickey']);
      });
      line.on('session', (accept) => this.serve(accept()));
    });
  }

  private serve(session: Session): void {
    session.on('exec', (accept, _, { command }) => {
      const stream = accept();
      const program = spawn('sh', ['-c', command], { cwd: this.folder });
      // Neither pipe may end the channel: the first one to finish would close it before the other
      // output and the exit status are sent. It is ended by hand below, once the program has
      // closed.
      program.stdout.pipe(stream, { end: false });
      program.stderr.pipe(stream.stderr, { end: false });
      program.on('close', (code, killedBy) => {
        // SSH names signals without their prefix, so “SIGTERM” is sent as “TERM”.
        if (killedBy) stream.exit(killedBy.slice(3));
        else stream.exit(code ?? 0);
        stream.end();
      });
    });
    session.on('sftp', (accept) => serveFiles(accept(), this.folder));
  }
}

const { OK, EOF, NO_SUCH_FILE } = sftp.STATUS_CODE;

/** Just what reading and writing whole files needs. */
function serveFiles(files: SFTPWrapper, folder: string): void {
  // A handle is the number of the open file in four bytes, so no table of open files is needed.
  const fromHandle = (handle: Buffer) => handle.readUInt32BE(0);
  const handleOf = (id: number) => {
    const handle = Buffer.alloc(4);
    handle.writeUInt32BE(id);
    return handle;
  };
  // SFTP counts times in seconds, Node in milliseconds.
  const attributes = (path: string) => {
    const { mode, uid, gid, size, atimeMs, mtimeMs } = statSync(path);
    return { mode, uid, gid, size, atime: atimeMs / 1000, mtime: mtimeMs / 1000 };
  };
  // Whatever goes wrong is answered as a missing file, so the client gets a reply instead of
  // waiting for one.
  const attempt = (id: number, work: () => void) => {
    try {
      work();
    } catch {
      files.status(id, NO_SUCH_FILE);
    }
  };
  // One list for the whole SFTP session: folders have to be read one after another, since opening
  // a second one replaces the names of the first.
  let listed: string[] = [];
  files.on('STAT', (id, path) =>
    attempt(id, () => files.attrs(id, attributes(resolve(folder, path)))),
  );
  files.on('OPEN', (id, path, flags) =>
    attempt(id, () => {
      const way = sftp.flagsToString(flags) ?? 'r';
      files.handle(id, handleOf(openSync(resolve(folder, path), way)));
    }),
  );
  files.on('FSTAT', (id, handle) => {
    const { mode, uid, gid, size } = fstatSync(fromHandle(handle));
    files.attrs(id, { mode, uid, gid, size, atime: 0, mtime: 0 });
  });
  files.on('READ', (id, handle, offset, length) => {
    const piece = Buffer.alloc(length);
    const count = readSync(fromHandle(handle), piece, 0, length, offset);
    // A count of zero tells the client that the file is finished. The last piece is usually
    // shorter than asked: with 10 bytes left of 32768 wanted, only those 10 are sent.
    if (count === 0) files.status(id, EOF);
    else files.data(id, piece.subarray(0, count));
  });
  files.on('WRITE', (id, handle, offset, data) => {
    writeSync(fromHandle(handle), data, 0, data.length, offset);
    files.status(id, OK);
  });
  // Accepted without changing anything, so that a client which sets attributes while writing can
  // go on.
  files.on('FSETSTAT', (id) => files.status(id, OK));
  files.on('OPENDIR', (id, path) =>
    attempt(id, () => {
      listed = readdirSync(resolve(folder, path));
      // Zero stands for a folder here, as no file is opened for it. It is the number of standard
      // input, which is why CLOSE leaves it alone.
      files.handle(id, handleOf(0));
    }),
  );
  files.on('READDIR', (id) => {
    if (listed.length === 0) return files.status(id, EOF);
    // `splice` empties the list while reading it, so the next READDIR gets the end mark. Without
    // that, a client that asks until the end would never stop.
    const entries = listed.splice(0).map((name) => ({
      filename: name,
      longname: name,
      attrs: { mode: 0, uid: 0, gid: 0, size: 0, atime: 0, mtime: 0 },
    }));
    files.name(id, entries);
  });
  files.on('CLOSE', (id, handle) => {
    const file = fromHandle(handle);
    if (file !== 0) closeSync(file);
    files.status(id, OK);
  });
}
