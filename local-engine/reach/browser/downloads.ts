import { createReadStream } from 'node:fs';
import { getMimeType } from 'hono/utils/mime';
import type { Download } from 'playwright-core';
import type { Workspace } from '../../context';
import { addFile, type StoredFile } from '../../homes/files/files';

/** Takes what pages give into the files of the bot, and nowhere else. */
export class Downloads {
  private fresh: StoredFile[] = [];
  /** With the names of the files. */
  private readonly underWay = new Map<Promise<void>, string>();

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
    this.underWay.set(saving, download.suggestedFilename());
  }

  /** What has come since the last time, and the names of what is still on its way. Of a small file
   * nobody asks in vain. */
  async takeFresh(within: number): Promise<{ files: StoredFile[]; late: string[] }> {
    if (this.underWay.size > 0) {
      const late = new Promise((resolve) => setTimeout(resolve, within).unref());
      await Promise.race([Promise.all(this.underWay.keys()), late]);
    }
    return { files: this.fresh.splice(0), late: [...this.underWay.values()] };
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
