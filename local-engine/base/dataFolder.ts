import {
  chmodSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import Libsql from 'libsql';
import { passingTrouble } from './database/trouble';
import { StartFailure } from './startFailure';

/** What the engine itself lays into its folder. The folder may hold other things as well. */
const own =
  /^(tolva\.db.*|before-update\.db|key|lock|address.*|outbox\.jsonl|files|backups|browsers|mint-manifests)$/;
/** A folder in which everybody may write, such as /tmp, belongs to nobody alone. */
const SHARED = 0o1000;
/** How often an engine that started on a full disk looks for room to say where it runs. */
const TELL_AGAIN_MS = 10_000;
/** Between the name of the file and an address that stands in the name itself. */
const MARK = '=';

/** Keeps the folder from other people of this computer, and from a second engine. */
export class DataFolder {
  /** A lock of the system, held through SQLite: it ends with the process, however that ends. */
  private readonly lock: Libsql.Database;
  private telling: NodeJS.Timeout | undefined;

  constructor(readonly path: string) {
    mkdirSync(path, { recursive: true, mode: 0o700 });
    makePrivate(path);
    this.lock = new Libsql(join(path, 'lock'));
    try {
      // Otherwise it writes a journal, for which a full disk has no room.
      this.lock.pragma('journal_mode = MEMORY');
      this.lock.exec('BEGIN EXCLUSIVE');
    } catch (error) {
      this.lock.close();
      throw passingTrouble(error)?.code === 'data_locked' ? this.heldBy() : error;
    }
    // Of a process that was killed.
    this.forgetAddress();
  }

  /** Says where this engine answers, for a second one that wants the folder. */
  tellAddress(url: string): void {
    try {
      writeFileSync(this.addressFile, url, { mode: 0o600 });
    } catch (error) {
      if (!passingTrouble(error)) throw error;
      // A full disk still has room for names.
      writeFileSync(this.addressFile + MARK + encodeURIComponent(url), '', { mode: 0o600 });
      this.telling = setTimeout(() => this.tellAddress(url), TELL_AGAIN_MS).unref();
    }
  }

  release(): void {
    clearTimeout(this.telling);
    this.forgetAddress();
    this.lock.exec('ROLLBACK');
    this.lock.close();
  }

  private get addressFile(): string {
    return join(this.path, 'address');
  }

  private namesOfAddress(): string[] {
    return readdirSync(this.path).filter((name) => name.startsWith(`address${MARK}`));
  }

  private forgetAddress(): void {
    for (const name of ['address', ...this.namesOfAddress()]) {
      rmSync(join(this.path, name), { force: true });
    }
  }

  private readAddress(): string {
    const [name = ''] = this.namesOfAddress();
    if (name) return decodeURIComponent(name.slice(`address${MARK}`.length));
    try {
      return readFileSync(this.addressFile, 'utf8');
    } catch {
      // It has only just begun to start.
      return '';
    }
  }

  private heldBy(): StartFailure {
    const address = this.readAddress();
    return new StartFailure(
      `Tolva already runs with the data in ${this.path}${address && `: ${address}`}\nOpen it there, or end it first.`,
    );
  }
}

function makePrivate(path: string): void {
  if (statSync(path).mode & SHARED) return;
  chmodSync(path, 0o700);
  for (const entry of readdirSync(path, { withFileTypes: true })) {
    if (own.test(entry.name))
      chmodSync(join(path, entry.name), entry.isDirectory() ? 0o700 : 0o600);
  }
}
