import { spawn } from 'node:child_process';
import {
  chmodSync,
  closeSync,
  fstatSync,
  linkSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readSync,
  realpathSync,
  rmSync,
  type Stats,
  statSync,
  unlinkSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import type { Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import ssh2, { type Connection, type Session, type SFTPWrapper } from 'ssh2';
import { findFreePort } from '../../../base/http/testPort';

const { generateKeyPairSync, parseKey, sftp } = ssh2.utils;

/** Now and then `ssh2` generates a key that it cannot parse. */
function newKey(): ReturnType<typeof generateKeyPairSync> {
  const key = generateKeyPairSync('ed25519');
  // Tries again until a key can be parsed, so callers get one that works.
  return parseKey(key.private) instanceof Error ? newKey() : key;
}

/** A small SSH server for tests. It runs commands in its own temporary folder. */
export class SshHost {
  /**
   * Has to stay the first field, because the paths below are built from it while the object is
   * created.
   */
  readonly folder = mkdtempSync(join(tmpdir(), 'ssh-host-'));
  readonly keyPath = join(this.folder, 'key');
  /**
   * Stays 0 until `start()` has chosen a port, so `fields` is of use only after that.
   */
  port = 0;
  /** If set, only the first half of each written piece is stored. */
  isDiskFull = false;
  /** If set, files and folders go on after their end. */
  isEndless = false;
  /** If set, the answer to closing a file comes later, as from a server that is far away. */
  closingMs = 0;
  private readonly programs = join(this.folder, 'programs');
  /**
   * Kept when the host key changes, so the user can still log in to the "other" server.
   */
  private readonly userKey = newKey();
  /**
   * Created before `connections` exists, which works because the callback reads that field only
   * when a client connects.
   */
  private server = this.makeServer();
  /**
   * Closing the server waits for open connections, so `stop()` must know them in order to end
   * them.
   */
  private readonly connections = new Set<Connection>();

  static async start(): Promise<SshHost> {
    const host = new SshHost();
    // A fixed port, so that the server keeps its address after `stop()`.
    host.port = await findFreePort();
    writeFileSync(host.keyPath, host.userKey.private, { mode: 0o600 });
    // The commands run on this machine, so `reboot` is replaced.
    mkdirSync(host.programs);
    // Fails at once, so no command of a test gains root rights on this machine.
    host.replaceProgram('sudo', 'exit 1');
    // Commands start in the host's folder, so a restart shows as a file named `restarted` there.
    host.replaceProgram('reboot', 'touch restarted');
    // Comes last, so that no client can connect before the key and the programs are in place.
    await host.listen();
    return host;
  }

  get fields() {
    const { port, keyPath } = this;
    const server = { label: 'Workshop', host: '127.0.0.1', port, username: 'ann' };
    return { ...server, authType: 'key_path', keyPath };
  }

  replaceProgram(name: string, script: string): void {
    // The script names `/bin/sh` by its full path, so even a replaced `sh` does not start itself.
    writeFileSync(join(this.programs, name), `#!/bin/sh\n${script}\n`, { mode: 0o700 });
  }

  /** Looks like another server at the same address. */
  async changeHostKey(): Promise<void> {
    // The old server must have let go of the port before the new one can listen on it.
    await this.stop();
    this.server = this.makeServer();
    await this.listen();
  }

  async stop(): Promise<void> {
    for (const connection of this.connections) connection.end();
    // If the server is already stopped, `close` hands an error to `done`, which merely resolves
    // the promise. `remove()` can therefore follow an earlier `stop()`.
    await new Promise((done) => this.server.close(done));
  }

  /** Breaks all connections without closing them, as a router does that restarts. */
  breakConnections(): void {
    for (const connection of this.connections) {
      // The type declarations do not show the socket, hence the cast. Resetting it gives the
      // client no SSH goodbye, unlike `end()` in `stop()`.
      const { _sock: socket } = connection as unknown as { _sock: Socket };
      socket.resetAndDestroy();
    }
  }

  async remove(): Promise<void> {
    await this.stop();
    rmSync(this.folder, { recursive: true, force: true });
  }

  private async listen(): Promise<void> {
    await new Promise<void>((done) => this.server.listen(this.port, '127.0.0.1', done));
  }

  private makeServer() {
    return new ssh2.Server({ hostKeys: [newKey().private] }, (connection) => {
      this.connections.add(connection);
      // Without a listener, an `error` event would be thrown and could end the test run, for
      // example after a connection was reset.
      connection.on('error', () => {});
      connection.on('close', () => this.connections.delete(connection));
      connection.on('authentication', (request) => {
        // The key is kept as text, but the client sends its binary form, so it is parsed before
        // the comparison.
        const known = parseKey(this.userKey.public);
        if (known instanceof Error) throw known;
        const isKnown =
          request.method === 'publickey' &&
          request.username === 'ann' &&
          request.key.data.equals(known.getPublicSSH());
        // A rejection names `publickey` as the method to try, which also answers clients that
        // first ask without any key.
        if (isKnown) request.accept();
        else request.reject(['publickey']);
      });
      connection.on('session', (accept) => this.serve(accept()));
    });
  }

  private serve(session: Session): void {
    session.on('exec', (accept, _, { command }) => {
      const stream = accept();
      // The replaced programs come first in `PATH`, and everything else is still found in the
      // usual places.
      const env = { ...process.env, PATH: `${this.programs}:${process.env.PATH}` };
      const program = spawn('sh', ['-c', command], { cwd: this.folder, env });
      // Neither output may end the channel, because the other one may still be writing and the
      // exit status has to follow.
      program.stdout.pipe(stream, { end: false });
      program.stderr.pipe(stream.stderr, { end: false });
      // `close` comes after both outputs have ended, unlike `exit`, which may come earlier.
      program.on('close', (code, killedBy) => {
        // SSH names signals without the prefix, so `SIGTERM` is sent as `TERM`.
        if (killedBy) stream.exit(killedBy.slice(3));
        else stream.exit(code ?? 0);
        stream.end();
      });
    });
    session.on('sftp', (accept) => serveSftp(accept(), this));
  }
}

const { OK, EOF, NO_SUCH_FILE, PERMISSION_DENIED, FAILURE } = sftp.STATUS_CODE;

/** Implements the part of SFTP that reading, writing and moving files needs. */
function serveSftp(files: SFTPWrapper, host: SshHost): void {
  const { folder } = host;
  // To the client a handle is just bytes. Here it holds a number in four bytes, either a file
  // descriptor or a key of `folders`.
  const fromHandle = (handle: Buffer) => handle.readUInt32BE(0);
  const handleOf = (id: number) => {
    const handle = Buffer.alloc(4);
    handle.writeUInt32BE(id);
    return handle;
  };
  // Relative paths start in the host's folder, so `.` is that folder. Absolute paths are used as
  // they are.
  const resolvePath = (path: string) => resolve(folder, path);
  // SFTP counts time in whole seconds, so 1500 ms become 1.
  const attributes = ({ mode, uid, gid, size, atimeMs, mtimeMs }: Stats) => ({
    ...{ mode, uid, gid, size },
    atime: Math.floor(atimeMs / 1000),
    mtime: Math.floor(mtimeMs / 1000),
  });
  // Turns an exception into a status for the same request, so the client gets an answer instead of
  // waiting. Codes other than the two listed, such as `EEXIST`, become a general failure.
  const attempt = (id: number, work: () => void) => {
    try {
      work();
    } catch (error) {
      const { code = '' } = error as NodeJS.ErrnoException;
      files.status(id, { ENOENT: NO_SUCH_FILE, EACCES: PERMISSION_DENIED }[code] ?? FAILURE);
    }
  };
  const change = (id: number, work: () => void) =>
    attempt(id, () => {
      // If this throws, the success below is skipped, so the client gets one answer and not two.
      work();
      files.status(id, OK);
    });
  /** The paths in each opened folder, by handles that no file has. */
  const folders = new Map<number, string[]>();
  files.on('STAT', (id, path) =>
    attempt(id, () => files.attrs(id, attributes(statSync(resolvePath(path))))),
  );
  files.on('LSTAT', (id, path) =>
    attempt(id, () => files.attrs(id, attributes(lstatSync(resolvePath(path))))),
  );
  files.on('REALPATH', (id, path) =>
    attempt(id, () => {
      const filename = realpathSync(resolvePath(path));
      files.name(id, [{ filename, longname: filename, attrs: attributes(statSync(filename)) }]);
    }),
  );
  files.on('MKDIR', (id, path) => change(id, () => mkdirSync(resolvePath(path))));
  files.on('SETSTAT', (id, path, { mode }) =>
    change(id, () => mode !== undefined && chmodSync(resolvePath(path), mode)),
  );
  files.on('REMOVE', (id, path) => change(id, () => unlinkSync(resolvePath(path))));
  // Like real servers, this one refuses to overwrite an existing file.
  files.on('RENAME', (id, path, newPath) =>
    change(id, () => {
      // A link fails if the new path exists, whereas a plain rename would replace that file.
      linkSync(resolvePath(path), resolvePath(newPath));
      unlinkSync(resolvePath(path));
    }),
  );
  files.on('OPEN', (id, path, flags) =>
    attempt(id, () => {
      const mode = sftp.flagsToString(flags) ?? 'r';
      // Tests may run as root, who could write to a read-only folder.
      const isClosed = (statSync(dirname(resolvePath(path))).mode & 0o200) === 0;
      // `wx` creates a new file and fails if there is one already.
      if (mode === 'wx' && isClosed) throw Object.assign(new Error('closed'), { code: 'EACCES' });
      files.handle(id, handleOf(openSync(resolvePath(path), mode)));
    }),
  );
  files.on('FSTAT', (id, handle) => {
    files.attrs(id, attributes(fstatSync(fromHandle(handle))));
  });
  files.on('READ', (id, handle, offset, length) => {
    const piece = Buffer.alloc(length);
    // An endless file delivers as many bytes as were asked for, at any offset, so its end is not
    // reached.
    const count = host.isEndless ? length : readSync(fromHandle(handle), piece, 0, length, offset);
    if (count === 0) files.status(id, EOF);
    else files.data(id, piece.subarray(0, count));
  });
  files.on('WRITE', (id, handle, offset, data) => {
    // Half the length, rounded down: of 5 bytes, 2 are stored before the failure is reported.
    const length = host.isDiskFull ? data.length >> 1 : data.length;
    writeSync(fromHandle(handle), data, 0, length, offset);
    files.status(id, host.isDiskFull ? FAILURE : OK);
  });
  files.on('FSETSTAT', (id) => files.status(id, OK));
  files.on('OPENDIR', (id, path) =>
    attempt(id, () => {
      // Far above usual file descriptors. Entries are not removed on closing, so the numbers
      // 1,000,000, 1,000,001 and so on are not used twice.
      const handle = 1_000_000 + folders.size;
      folders.set(
        handle,
        readdirSync(resolvePath(path)).map((name) => join(resolvePath(path), name)),
      );
      files.handle(id, handleOf(handle));
    }),
  );
  files.on('READDIR', (id, handle) => {
    const listed = folders.get(fromHandle(handle)) ?? [];
    if (listed.length === 0) return files.status(id, EOF);
    // Normally `splice` empties the list, so the next request gets the end. An endless folder
    // repeats its first entry 500 times and keeps the list, but an empty one still ends above.
    const paths = host.isEndless ? Array<string>(500).fill(listed[0] ?? '') : listed.splice(0);
    const entries = paths.map((path) => ({
      filename: basename(path),
      longname: basename(path),
      attrs: attributes(lstatSync(path)),
    }));
    files.name(id, entries);
  });
  files.on('CLOSE', (id, handle) => {
    const file = fromHandle(handle);
    // The number of a folder is not a descriptor, so closing it as a file would throw.
    if (!folders.has(file)) closeSync(file);
    // The file itself is already closed here; only the answer is delayed.
    if (host.closingMs) setTimeout(() => files.status(id, OK), host.closingMs);
    else files.status(id, OK);
  });
}
