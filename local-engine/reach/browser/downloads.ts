import { createReadStream } from 'node:fs';
import { getMimeType } from 'hono/utils/mime';
import type { Download } from 'playwright-core';
import type { Workspace } from '../../context';
import { addFile, type StoredFile } from '../../homes/files/files';

/** Takes what pages give into the files of the bot, and nowhere else. */
export class Downloads {
  private fresh: StoredFile[] = [];
  private underWay = new Set<Promise<void>>();

  constructor(
    private readonly w: Workspace,
    private readonly botId: string,
    private readonly whenSaved: (file: StoredFile) => void,
  ) {}

  take(download: Download): void {
    const saving = this.save(download)
      // One that was broken off is gone, and its page says so.
      .catch(() => {})
      .finally(() => this.underWay.delete(saving));
    this.underWay.add(saving);
  }

  /** What has come since the last time; of a small file nobody asks in vain. */
  async takeFresh(within: number): Promise<StoredFile[]> {
    if (this.underWay.size > 0) {
      const late = new Promise((resolve) => setTimeout(resolve, within).unref());
      await Promise.race([Promise.all(this.underWay), late]);
    }
    return this.fresh.splice(0);
  }

  private async save(download: Download): Promise<void> {
    const path = await download.path();
    const name = download.suggestedFilename();
    const mime = getMimeType(name) ?? 'application/octet-stream';
    const content = createReadStream(path);
    const file = await addFile(this.w, { name, mime, content, botId: this.botId });
    await download.delete();
    this.fresh.push(file);
    this.whenSaved(file);
  }
}
