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
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import ssh2, { type Connection, type Session, type SFTPWrapper } from 'ssh2';
import { freePort } from '../../../base/http/testPort';

const { generateKeyPairSync, parseKey, sftp } = ssh2.utils;

/** The library makes a key now and then that it cannot read itself. */
function newKey(): ReturnType<typeof generateKeyPairSync> {
  const key = generateKeyPairSync('ed25519');
  return parseKey(key.private) instanceof Error ? newKey() : key;
}

/** A small SSH server with a folder of its own, where commands really run. */
export class SshHost {
  /**
   * Fields are set from top to bottom, so the folder must stand before the paths that are built
   * from it.
   */
  readonly folder = mkdtempSync(join(tmpdir(), 'ssh-host-'));
  readonly keyPath = join(this.folder, 'key');
  port = 0;
  private readonly programs = join(this.folder, 'programs');
  private readonly userKey = newKey();
  /**
   * `lines` may be set after this, because the server touches it only once somebody connects.
   */
  private server = this.makeServer();
  private readonly lines = new Set<Connection>();

  static async start(): Promise<SshHost> {
    const host = new SshHost();
    // It sleeps and comes back to the same place.
    host.port = await freePort();
    writeFileSync(host.keyPath, host.userKey.private, { mode: 0o600 });
    // Commands run on the machine of the test, which must go on.
    mkdirSync(host.programs);
    // `sudo` fails with 1, and `reboot` merely leaves a file named `restarted` in the folder,
    // where a test can look for it.
    host.playProgram('sudo', 'exit 1');
    host.playProgram('reboot', 'touch restarted');
    await host.listen();
    return host;
  }

  /** The fields with which a user adds it. */
  get fields() {
    const { port, keyPath } = this;
    const place = { label: 'Workshop', host: '127.0.0.1', port, username: 'ann' };
    return { ...place, authType: 'key_path', keyPath };
  }

  /** Does this in place of a program of that name. */
  playProgram(name: string, script: string): void {
    // The mode needs the right to execute, or the shell could not start the script by its name.
    writeFileSync(join(this.programs, name), `#!/bin/sh\n${script}\n`, { mode: 0o700 });
  }

  /** As if somebody else answered at its address. */
  async changeHostKey(): Promise<void> {
    // The old server has to let go of the port before the new one can take it. The user's key
    // stays the same, so only the host key differs.
    await this.sleep();
    this.server = this.makeServer();
    await this.listen();
  }

  async sleep(): Promise<void> {
    // The server counts as closed only when no connection is left, so the open ones are ended
    // first.
    for (const line of this.lines) line.end();
    await new Promise((done) => this.server.close(done));
  }

  async remove(): Promise<void> {
    await this.sleep();
    rmSync(this.folder, { recursive: true, force: true });
  }

  private async listen(): Promise<void> {
    await new Promise<void>((done) => this.server.listen(this.port, '127.0.0.1', done));
  }

  private makeServer() {
    return new ssh2.Server({ hostKeys: [newKey().private] }, (line) => {
      this.lines.add(line);
      // An `error` event without a listener would be thrown and could end the whole test run.
      line.on('error', () => {});
      line.on('close', () => this.lines.delete(line));
      line.on('authentication', (request) => {
        const known = parseKey(this.userKey.public);
        if (known instanceof Error) throw known;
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
      // The host's own programs come first in PATH, so a command finds them before the real ones
      // of the same name.
      const env = { ...process.env, PATH: `${this.programs}:${process.env.PATH}` };
      const program = spawn('sh', ['-c', command], { cwd: this.folder, env });
      // Neither output may end the channel by itself: the exit status has to go out first, and
      // `close` comes only when both outputs are done.
      program.stdout.pipe(stream, { end: false });
      program.stderr.pipe(stream.stderr, { end: false });
      program.on('close', (code, killedBy) => {
        // Node says `SIGTERM` where SSH expects `TERM`, so the first three letters go.
        if (killedBy) stream.exit(killedBy.slice(3));
        else stream.exit(code ?? 0);
        stream.end();
      });
    });
    session.on('sftp', (accept) => serveFiles(accept(), this.folder));
  }
}

const { OK, EOF, NO_SUCH_FILE, PERMISSION_DENIED, FAILURE } = sftp.STATUS_CODE;

/** Just what reading, writing and moving whole files needs. */
function serveFiles(files: SFTPWrapper, folder: string): void {
  // A handle is the file descriptor in four bytes, big end first: 17 becomes 00 00 00 11. The
  // number 0 is kept for a folder listing, which has no descriptor here.
  const fromHandle = (handle: Buffer) => handle.readUInt32BE(0);
  const handleOf = (id: number) => {
    const handle = Buffer.alloc(4);
    handle.writeUInt32BE(id);
    return handle;
  };
  // A relative path starts at the folder, while an absolute one, such as REALPATH hands out, stays
  // as it is.
  const place = (path: string) => resolve(folder, path);
  // SFTP counts times in whole seconds: 1500 ms becomes 1.
  const attributes = ({ mode, uid, gid, size, atimeMs, mtimeMs }: Stats) => ({
    ...{ mode, uid, gid, size },
    atime: Math.floor(atimeMs / 1000),
    mtime: Math.floor(mtimeMs / 1000),
  });
  // Turns a thrown file error into a status, so that the client gets an answer instead of waiting.
  // Codes without an entry, such as EEXIST, become FAILURE.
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
      work();
      files.status(id, OK);
    });
  // OPENDIR fills these and READDIR empties them. A session holds one listing at a time, and a
  // second OPENDIR replaces it.
  let listed: string[] = [];
  let listedFolder = folder;
  files.on('STAT', (id, path) =>
    attempt(id, () => files.attrs(id, attributes(statSync(place(path))))),
  );
  files.on('LSTAT', (id, path) =>
    attempt(id, () => files.attrs(id, attributes(lstatSync(place(path))))),
  );
  files.on('REALPATH', (id, path) =>
    attempt(id, () => {
      const filename = realpathSync(place(path));
      files.name(id, [{ filename, longname: filename, attrs: attributes(statSync(filename)) }]);
    }),
  );
  files.on('MKDIR', (id, path) => change(id, () => mkdirSync(place(path))));
  files.on('SETSTAT', (id, path, { mode }) =>
    change(id, () => mode !== undefined && chmodSync(place(path), mode)),
  );
  files.on('REMOVE', (id, path) => change(id, () => unlinkSync(place(path))));
  // As real servers do: nothing that has the new name is replaced.
  files.on('RENAME', (id, path, newPath) =>
    change(id, () => {
      // A hard link fails when the new name is taken, where a plain rename would replace the file.
      // The old name goes only after the link stands.
      linkSync(place(path), place(newPath));
      unlinkSync(place(path));
    }),
  );
  files.on('OPEN', (id, path, flags) =>
    attempt(id, () => {
      const way = sftp.flagsToString(flags) ?? 'r';
      // An administrator, who may run this, could do it all the same.
      const isClosed = (statSync(dirname(place(path))).mode & 0o200) === 0;
      // The owner's right to write decides: a folder with mode 0o555 refuses a new file, one with
      // 0o755 takes it.
      if (way === 'wx' && isClosed) throw Object.assign(new Error('closed'), { code: 'EACCES' });
      files.handle(id, handleOf(openSync(place(path), way)));
    }),
  );
  files.on('FSTAT', (id, handle) => {
    files.attrs(id, attributes(fstatSync(fromHandle(handle))));
  });
  files.on('READ', (id, handle, offset, length) => {
    const piece = Buffer.alloc(length);
    // A file of 10 bytes gives 10 at offset 0, however many were asked for, and EOF at offset 10.
    const count = readSync(fromHandle(handle), piece, 0, length, offset);
    if (count === 0) files.status(id, EOF);
    else files.data(id, piece.subarray(0, count));
  });
  files.on('WRITE', (id, handle, offset, data) => {
    writeSync(fromHandle(handle), data, 0, data.length, offset);
    files.status(id, OK);
  });
  // Says OK and changes nothing; only SETSTAT by path sets a mode.
  files.on('FSETSTAT', (id) => files.status(id, OK));
  files.on('OPENDIR', (id, path) =>
    attempt(id, () => {
      listedFolder = place(path);
      listed = readdirSync(listedFolder);
      files.handle(id, handleOf(0));
    }),
  );
  files.on('READDIR', (id) => {
    if (listed.length === 0) return files.status(id, EOF);
    // Everything goes out in one answer and the list is emptied, so the next READDIR says EOF and
    // the client stops asking.
    const entries = listed.splice(0).map((name) => ({
      filename: name,
      longname: name,
      attrs: attributes(lstatSync(join(listedFolder, name))),
    }));
    files.name(id, entries);
  });
  files.on('CLOSE', (id, handle) => {
    const file = fromHandle(handle);
    if (file !== 0) closeSync(file);
    files.status(id, OK);
  });
}
