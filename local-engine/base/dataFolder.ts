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
import { asTemporaryError } from './database/databaseErrors';
import { hasDatabase, requireEmptyIfNew } from './newWorkspace';
import { restrictToUser } from './restrictToUser';
import { StartFailure } from './startFailure';

/** What the engine itself creates in its data folder. The folder may hold other files as well. */
const engineFiles =
  /^(tolva\.db.*|before-update\.db|key|lock|address.*|outbox\.jsonl|files|backups|browsers|mint-manifests|programs)$/;
/**
 * Set on folders in which every user may write, such as `/tmp`. The permissions of such a folder
 * are left alone.
 */
const STICKY_BIT = 0o1000;
/** How often the engine retries to write its address while the disk is full. */
const ADDRESS_RETRY_MS = 10_000;
/**
 * On a full disk, the engine's address becomes part of the file name. This character separates
 * the two.
 */
const ADDRESS_SEPARATOR = '=';

/** Another engine runs with the same data folder. */
export class DataFolderInUse extends StartFailure {
  constructor(
    readonly path: string,
    /** Empty while the other engine is still starting. */
    readonly address: string,
  ) {
    const advice = address ? `: ${address}\nOpen that address, or stop Tolva first.` : '.';
    super(`Tolva is already running with the data folder ${path}${advice}`);
  }
}

/** The data folder of one engine: private to its user, and locked against a second engine. */
export class DataFolder {
  /**
   * An SQLite transaction serves as the lock: the system releases it when the process ends, even
   * after a crash.
   */
  private readonly lock: Libsql.Database;
  private addressRetry: NodeJS.Timeout | undefined;

  constructor(readonly path: string) {
    mkdirSync(path, { recursive: true, mode: 0o700 });
    requireEmptyIfNew(path, () => !hasDatabase(path));
    if (process.platform === 'win32') restrictToUser(path);
    else restrictPermissions(path);
    this.lock = new Libsql(join(path, 'lock'));
    try {
      // By default SQLite writes a journal file, which fails on a full disk.
      this.lock.pragma('journal_mode = MEMORY');
      this.lock.exec('BEGIN EXCLUSIVE');
    } catch (error) {
      this.lock.close();
      throw asTemporaryError(error)?.code === 'data_locked' ? this.createInUseError() : error;
    }
    // A killed process leaves its address behind.
    this.deleteAddress();
  }

  /** Stores the engine's URL. A second engine that wants the same folder shows it in its error. */
  writeAddress(url: string): void {
    try {
      writeFileSync(this.addressFile, url, { mode: 0o600 });
    } catch (error) {
      if (!asTemporaryError(error)) throw error;
      // A full disk has no room for content, but still for a file name.
      writeFileSync(this.addressFile + ADDRESS_SEPARATOR + encodeURIComponent(url), '', {
        mode: 0o600,
      });
      this.addressRetry = setTimeout(() => this.writeAddress(url), ADDRESS_RETRY_MS).unref();
    }
  }

  release(): void {
    clearTimeout(this.addressRetry);
    this.deleteAddress();
    this.lock.exec('ROLLBACK');
    this.lock.close();
  }

  private get addressFile(): string {
    return join(this.path, 'address');
  }

  private listAddressNames(): string[] {
    return readdirSync(this.path).filter((name) => name.startsWith(`address${ADDRESS_SEPARATOR}`));
  }

  private deleteAddress(): void {
    for (const name of ['address', ...this.listAddressNames()]) {
      rmSync(join(this.path, name), { force: true });
    }
  }

  private readAddress(): string {
    const [name = ''] = this.listAddressNames();
    if (name) return decodeURIComponent(name.slice(`address${ADDRESS_SEPARATOR}`.length));
    try {
      return readFileSync(this.addressFile, 'utf8');
    } catch {
      // The other engine is still starting and has no address yet.
      return '';
    }
  }

  private createInUseError(): DataFolderInUse {
    return new DataFolderInUse(this.path, this.readAddress());
  }
}

function restrictPermissions(path: string): void {
  if (statSync(path).mode & STICKY_BIT) return;
  chmodSync(path, 0o700);
  for (const entry of readdirSync(path, { withFileTypes: true })) {
    if (engineFiles.test(entry.name))
      chmodSync(join(path, entry.name), entry.isDirectory() ? 0o700 : 0o600);
  }
}
