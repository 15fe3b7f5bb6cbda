/*
 * Keeps the one file window that a page has open and tells listeners when it opens and closes.
 * `request()` replaces an older window, `choose()` answers the current one and closes it, and the
 * id lets an answer be matched to its window.
 */
import type { ElementHandle, FileChooser } from 'playwright-core';
import { notFound } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import type { EmitEvent } from './tab';

interface FileRequest {
  id: string;
  multiple: boolean;
  accept: string;
  chooser: FileChooser;
}

/**
 * Leaves out the chooser, a live object of Playwright that means nothing to listeners.
 */
const describe = ({ chooser: _, ...request }: FileRequest) => request;

/** The window in which a page lets its user choose files. A person or a bot answers it. */
export class FileRequests {
  private open: FileRequest | null = null;

  constructor(private readonly emit: EmitEvent) {}

  emitOpen(emit: EmitEvent): void {
    if (this.open) emit('fileChooser', describe(this.open));
  }

  /**
   * Without an id it tells whether any window is open. The id of a replaced window gives false.
   */
  isWaiting(id = this.open?.id): boolean {
    return this.open !== null && this.open.id === id;
  }

  /** The field that the page wants a file for. */
  get field(): ElementHandle<Element> | undefined {
    return this.open?.chooser.element() as ElementHandle<Element> | undefined;
  }

  async choose(paths: string[]): Promise<void> {
    const request = this.open;
    if (!request) throw notFound('file_request');
    // Playwright refuses several files for a field that takes one. If this throws, the request
    // stays open for another try.
    await request.chooser.setFiles(request.multiple ? paths : paths.slice(0, 1));
    this.close();
  }

  async request(chooser: FileChooser): Promise<void> {
    this.close();
    const accept = await chooser
      .element()
      .getAttribute('accept')
      .catch(() => null);
    const multiple = chooser.isMultiple();
    this.open = { id: newId(), multiple, accept: accept ?? '', chooser };
    this.emitOpen(this.emit);
  }

  close(): void {
    if (this.open) this.emit('fileChooserClosed', { id: this.open.id });
    this.open = null;
  }
}
