import type {
  BrowserContext,
  CDPSession,
  Dialog,
  FileChooser,
  Locator,
  Page,
  WebSocket,
} from 'playwright-core';
import { notFound } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import { InputLine } from './inputLine';
import { SelectLists } from './selectLists';

export type Tell = (event: string, data: object) => void;

export interface TabWatcher {
  /** A page asks for something. */
  tell: Tell;
  /** A page has opened a dialog, or closed it. */
  dialogChanged(): void;
  /** The tabs, their pages or the shown one are others now. */
  tabsChanged(): void;
}

interface FileRequest {
  id: string;
  multiple: boolean;
  accept: string;
  chooser: FileChooser;
}

/** A page of the browser with what it asks of whoever uses it. */
export class Tab {
  title = '';
  url = '';
  dialog: Dialog | null = null;
  private fileRequest: FileRequest | null = null;
  /** Lines over which the page sends what nobody can hold back. */
  private readonly lines = new Set<WebSocket>();
  private readonly lists: SelectLists;
  private readonly input: InputLine;

  private constructor(
    readonly id: string,
    readonly page: Page,
    readonly session: CDPSession,
    private readonly watcher: TabWatcher,
  ) {
    this.input = new InputLine(session);
    this.lists = new SelectLists(
      (list) => (list ? watcher.tell('selectPopup', list) : watcher.tell('selectPopupClosed', {})),
      (field) => watcher.tell('textField', field),
    );
  }

  static async open(
    id: string,
    context: BrowserContext,
    page: Page,
    watcher: TabWatcher,
  ): Promise<Tab> {
    const session = await context.newCDPSession(page);
    const tab = new Tab(id, page, session, watcher);
    page.on('dialog', (dialog) => tab.hear(dialog));
    session.on('Page.javascriptDialogClosed', () => tab.hear(null));
    page.on('websocket', (line) => {
      tab.lines.add(line);
      line.on('close', () => tab.lines.delete(line));
    });
    page.on('filechooser', (chooser) => void tab.askForFile(chooser));
    page.on('framenavigated', (frame) => {
      if (frame !== page.mainFrame()) return void tab.lists.watch(context, frame).catch(() => {});
      tab.forgetRequests();
      void tab.readName();
    });
    for (const event of ['domcontentloaded', 'load'] as const) {
      page.on(event as 'load', () => void tab.readName());
    }
    await tab.lists.watch(context, page);
    await session.send('Page.enable');
    await tab.readName();
    return tab;
  }

  /** Whether something might leave the page unseen. */
  get hasLine(): boolean {
    return this.lines.size > 0;
  }

  /** What the page asks for at this moment, for somebody who begins to watch. */
  tellRequests(tell: Tell): void {
    if (this.lists.open) tell('selectPopup', this.lists.open);
    if (this.fileRequest) tell('fileChooser', describeRequest(this.fileRequest));
  }

  /** What the bot calls by this name since it last read the page. */
  async findTarget(ref: unknown): Promise<Locator> {
    const target = this.page.getByRef(String(ref));
    if ((await target.count()) > 0) return target;
    throw new Error(`There is no ${ref} in the page any more. Read the page anew.`);
  }

  press(...inputs: Parameters<InputLine['send']>[0][]): void {
    for (const input of inputs) this.input.send(input);
  }

  choose(id: string, index: number): Promise<void> {
    return this.lists.choose(id, index);
  }

  /** Whether the page waits for files, under this name if one is given. */
  asksFor(id = this.fileRequest?.id): boolean {
    return this.fileRequest !== null && this.fileRequest.id === id;
  }

  async giveFiles(paths: string[]): Promise<void> {
    const request = this.fileRequest;
    if (!request) throw notFound('file_request');
    await request.chooser.setFiles(request.multiple ? paths : paths.slice(0, 1));
    this.closeFileRequest();
  }

  /** Loads the page anew. What a form has sent is not sent a second time. */
  async reload(options: Parameters<Page['reload']>[0]): Promise<void> {
    const { entries, currentIndex } = await this.session.send('Page.getNavigationHistory');
    const isSent = entries[currentIndex]?.transitionType === 'form_submit';
    await (isSent ? this.page.goto(this.page.url(), options) : this.page.reload(options));
  }

  /** Asks the browser and not the page, which may be busy. */
  async readName(): Promise<void> {
    const info = await this.session.send('Target.getTargetInfo').catch(() => null);
    if (!info) return;
    const { title, url } = info.targetInfo;
    if (title === this.title && url === this.url) return;
    Object.assign(this, { title, url });
    this.watcher.tabsChanged();
  }

  private hear(dialog: Dialog | null): void {
    this.dialog = dialog;
    this.watcher.dialogChanged();
  }

  private async askForFile(chooser: FileChooser): Promise<void> {
    this.closeFileRequest();
    const accept = await chooser
      .element()
      .getAttribute('accept')
      .catch(() => null);
    const multiple = chooser.isMultiple();
    this.fileRequest = { id: newId(), multiple, accept: accept ?? '', chooser };
    this.watcher.tell('fileChooser', describeRequest(this.fileRequest));
  }

  private closeFileRequest(): void {
    if (this.fileRequest) this.watcher.tell('fileChooserClosed', { id: this.fileRequest.id });
    this.fileRequest = null;
  }

  private forgetRequests(): void {
    this.closeFileRequest();
    this.lists.forget();
  }
}

const describeRequest = ({ chooser: _, ...request }: FileRequest) => request;
