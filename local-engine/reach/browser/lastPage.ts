import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** The page that a browser showed last. It opens again with the browser, also after the engine was
 * started anew. */
export class LastPage {
  private readonly file: string;
  private known: string;

  /** `folder`: the profile of the browser; it may not exist yet. */
  constructor(folder: string) {
    this.file = join(folder, 'last-page');
    try {
      this.known = readFileSync(this.file, 'utf8');
    } catch {
      this.known = '';
    }
  }

  get url(): string {
    return this.known;
  }

  set url(url: string) {
    if (url === this.known) return;
    this.known = url;
    try {
      writeFileSync(this.file, url, { mode: 0o600 });
    } catch (error) {
      console.error(error);
    }
  }
}
