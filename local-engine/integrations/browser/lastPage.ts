import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Stores the address of the last shown page, which is restored with the browser, also after a
 * restart of the engine.
 */
export class LastPage {
  private readonly file: string;
  private current: string;

  /** `folder` is the browser's profile folder. It may not exist yet. */
  constructor(folder: string) {
    this.file = join(folder, 'last-page');
    try {
      this.current = readFileSync(this.file, 'utf8');
    } catch {
      this.current = '';
    }
  }

  get url(): string {
    return this.current;
  }

  set url(url: string) {
    if (url === this.current) return;
    this.current = url;
    try {
      writeFileSync(this.file, url, { mode: 0o600 });
    } catch (error) {
      console.error(error);
    }
  }
}
