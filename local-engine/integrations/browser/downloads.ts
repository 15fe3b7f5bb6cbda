import { createReadStream } from 'node:fs';
import { getMimeType } from 'hono/utils/mime';
import type { Download } from 'playwright-core';
import type { Workspace } from '../../context';
import { addFile, type StoredFile } from '../../workspaces/files/files';

export class Downloads {
  private finished: StoredFile[] = [];
  /** The names of failed downloads. */
  private failed: string[] = [];
  /** Maps each running download to its file name. */
  private readonly pending = new Map<Promise<void>, string>();

  constructor(
    private readonly w: Workspace,
    private readonly botId: string,
    private readonly onSaved: (file: StoredFile) => void,
  ) {}

  add(download: Download): void {
    const saving = this.save(download)
      .catch(() => void this.failed.push(download.suggestedFilename()))
      .finally(() => this.pending.delete(saving));
    this.pending.set(saving, download.suggestedFilename());
  }

  /**
   * Returns the files saved since the last call, and the names of failed and unfinished downloads.
   * Waits briefly, so that small files are complete.
   */
  async takeFinished(
    timeoutMs: number,
  ): Promise<{ files: StoredFile[]; failed: string[]; late: string[] }> {
    if (this.pending.size > 0) {
      const late = new Promise((resolve) => setTimeout(resolve, timeoutMs).unref());
      await Promise.race([Promise.all(this.pending.keys()), late]);
    }
    return {
      files: this.finished.splice(0),
      failed: this.failed.splice(0),
      late: [...this.pending.values()],
    };
  }

  private async save(download: Download): Promise<void> {
    const path = await download.path();
    const name = download.suggestedFilename();
    const mime = getMimeType(name) ?? 'application/octet-stream';
    try {
      const content = createReadStream(path);
      const file = await addFile(this.w, { name, mime, content, botId: this.botId });
      this.finished.push(file);
      this.onSaved(file);
    } finally {
      // Also if the file storage has refused it. `limitDownloads()` may have deleted it already.
      await download.delete().catch(() => {});
    }
  }
}
