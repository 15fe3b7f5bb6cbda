import { setTimeout as wait } from 'node:timers/promises';
import type {
  BrowserContext,
  CDPSession,
  Dialog,
  ElementHandle,
  Frame,
  Locator,
  Page,
} from 'playwright-core';
import { newId } from '../../base/ids';
import { FileRequests } from './fileRequests';
import { InputQueue } from './inputQueue';
import type { PageLink } from './page/links';
import { readSnapshot } from './readPage';
import { findAgain, listElements, type SeenElement } from './seenElements';
import { SelectLists } from './selectLists';
import { getSite } from './site';
import { whileThere } from './whileThere';

export type EmitEvent = (event: string, data: object) => void;

export interface TabListener {
  emit: EmitEvent;
  onDialogChange(tab: Tab): void;
  /** Called when a bot reads a page, with its links. */
  onLinksRead(links: PageLink[]): Promise<void>;
  /** Called when a bot or a person has pressed something in a page or frame with this address. */
  onPress(address: string, tab: Tab): void;
  /** Called when a bot or a person has written something in a page. */
  onWrite(tab: Tab): void;
  /**
   * Called when tabs were opened or closed, another tab is shown, or a title or address has
   * changed.
   */
  onTabsChange(): void;
}

/** In pixels. Smaller frames show nothing that a button could be about. */
const MIN_FRAME_SIZE = 64;
const MAX_ATTEMPTS = 5;
const ATTEMPT_INTERVAL_MS = 200;
const NOTICE_TIMEOUT_MS = 1000;

export interface FoundElement {
  target: Locator;
  /** How it stands in the page of now. */
  now: SeenElement;
  ref: string;
}

/** What is pressed, as the bot has read it. */
export interface PressedElement {
  target: FoundElement['target'];
  now: Pick<SeenElement, 'role' | 'name'>;
}

/** In the order in which sites ask for them. */
export const loginParts = ['name', 'password', 'code'] as const;
export type LoginPart = (typeof loginParts)[number];

/** A part of a lent login that a site has got. */
export interface SentLogin {
  /** Tells the login, and the message or the run of a routine for which it was sent. */
  key: string;
  part: LoginPart;
}

/** What was filled in from a saved login. */
interface FilledLogin {
  id: string;
  origin: string;
  /** The name and the code. */
  texts: string[];
}

export class Tab {
  title = '';
  url = '';
  dialog: Dialog | null = null;
  /** Changes when the tab loads a document, but not when a page only changes its address. */
  documentId = newId();
  /** The document that has not finished loading in time. */
  endlessDocumentId = '';
  /** What looked as if the page was still loading, but has stayed. */
  lastingText = '';
  /** What the page has said when the bot has read it last. */
  text = '';
  /** What it has said then about signing in, and how often. */
  signInLines = new Map<string, number>();
  /** What was pressed without a yes, until the bot does something else. */
  freePress: { text: string; receivers: string[]; isLink: boolean } | undefined;
  /** The elements that the model has read, by their references. */
  seen = new Map<string, SeenElement>();
  /** The document in which it has read them. */
  private seenDocumentId = '';
  /** What it reads with its next request. Until then, its calls still speak of the page before. */
  private nextSeen: { elements: Map<string, SeenElement>; documentId: string } | null = null;
  /**
   * The press that the user has just agreed to. The page may ask once more, until the bot or a person
   * does something else, or the user writes again.
   */
  agreed: {
    label: string;
    entry: string;
    /** What the page was asking then. */
    question: string;
    turnId: string;
    isDone: boolean;
  } | null = null;
  /** What was pressed last, with the words around it: a question of the page may be about that. */
  pressed = '';
  /** What a bot has written into the address that it has opened, until a card has shown it. */
  opened: [name: string, value: string][] = [];
  filledLogin: FilledLogin | null = null;
  /** What the bot has just sent, after which the site may ask for the next part. */
  sentLogin: SentLogin | undefined;
  /** Whether a person has written something in this document. */
  hasDraft = false;
  /** Whether its site may have changed what it shows, as by "Add to basket" in another tab. */
  isOutdated = false;
  /** How many steps bots have done in it, apart from those of which a card has told. */
  stepCount = 0;
  /** How many windows the page has asked for that have not opened yet. */
  awaitedWindows = 0;
  readonly files: FileRequests;
  private readonly selectLists: SelectLists;
  private readonly inputQueue: InputQueue;
  private titleRefresh: Promise<void> | null = null;
  private isTitleOutdated = false;

  private constructor(
    readonly id: string,
    readonly page: Page,
    readonly session: CDPSession,
    private readonly listener: TabListener,
  ) {
    this.inputQueue = new InputQueue(session);
    this.files = new FileRequests((event, data) => listener.emit(event, data));
    this.selectLists = new SelectLists(
      (list) =>
        list ? listener.emit('selectPopup', list) : listener.emit('selectPopupClosed', {}),
      (field) => listener.emit('textField', field),
      (address) => listener.onPress(address, this),
      () => listener.onWrite(this),
      () => {
        this.awaitedWindows += 1;
      },
    );
  }

  static async open(
    id: string,
    context: BrowserContext,
    page: Page,
    watcher: TabListener,
  ): Promise<Tab> {
    const session = await context.newCDPSession(page);
    const tab = new Tab(id, page, session, watcher);
    page.on('dialog', (dialog) => tab.setDialog(dialog));
    session.on('Page.javascriptDialogClosed', () => tab.setDialog(null));
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return;
      tab.documentId = newId();
      tab.filledLogin = null;
      tab.agreed = null;
      tab.pressed = '';
      tab.hasDraft = false;
      tab.isOutdated = false;
    });
    page.on('popup', () => {
      tab.awaitedWindows = Math.max(0, tab.awaitedWindows - 1);
    });
    page.on('filechooser', (chooser) => void tab.files.request(chooser));
    page.on('framenavigated', (frame) => {
      if (frame !== page.mainFrame())
        return void tab.selectLists.watch(context, frame).catch(() => {});
      tab.clearRequests();
      void tab.refreshTitle();
    });
    for (const event of ['domcontentloaded', 'load'] as const) {
      page.on(event as 'load', () => void tab.refreshTitle());
    }
    await tab.selectLists.watch(context, page);
    await session.send('Page.enable');
    await tab.refreshTitle();
    return tab;
  }

  emitOpenRequests(emit: EmitEvent): void {
    if (this.selectLists.open) emit('selectPopup', this.selectLists.open);
    this.files.emitOpen(emit);
  }

  setRead(elements: Map<string, SeenElement>, documentId: string): void {
    this.nextSeen = { elements, documentId };
  }

  noteLinks = (links: PageLink[]): Promise<void> => this.listener.onLinksRead(links);

  /** Call it when the model gets what the last steps have read. */
  markSeen(): void {
    if (!this.nextSeen) return;
    ({ elements: this.seen, documentId: this.seenDocumentId } = this.nextSeen);
    this.nextSeen = null;
  }

  async findElement(ref: unknown): Promise<FoundElement> {
    const [element] = await this.findElements([String(ref)]);
    return element as FoundElement;
  }

  /**
   * Finds elements by the references that they had when the bot read the page. Throws if one is gone
   * or stands for something else, such as the next entry of a list.
   */
  async findElements(refs: string[]): Promise<FoundElement[]> {
    for (let attempt = 1; ; attempt += 1) {
      const elements = listElements(await readSnapshot(this.page));
      const isSameDocument = this.seenDocumentId === this.documentId;
      const found = refs.map((ref) => {
        const current = findAgain(ref, { seen: this.seen.get(ref), isSameDocument }, elements);
        const now = elements.get(current ?? '');
        return current && now ? { target: this.locate(current, now), now, ref: current } : ref;
      });
      const missing = found.find((one) => typeof one === 'string');
      if (missing === undefined) return found as FoundElement[];
      if (attempt === MAX_ATTEMPTS)
        throw new Error(
          `The page has changed, and ${missing} is not what it was. Read the page again.`,
        );
      // The page may be drawing it again.
      await wait(ATTEMPT_INTERVAL_MS);
    }
  }

  /** Where only one element has a name, that finds it even if the page draws it again at once. */
  private locate(ref: string, { role, name, isInFrame, isAlone }: SeenElement): Locator {
    const target = this.page.getByRef(ref);
    // Some buttons get other words under the mouse.
    return isAlone && name !== '' && !isInFrame && role !== 'generic'
      ? this.page.getByRole(role as 'button', { name, exact: true }).or(target)
      : target;
  }

  /**
   * Returns an element itself, which ends with its document. A locator would go on to look for one of
   * the same name in the page that follows, which may belong to a site where the user is known.
   */
  async holdElement(
    target: Locator,
    { documentId, options }: { documentId: string; options: { timeout: number } },
  ): Promise<ElementHandle<Element>> {
    const element = await whileThere(target, target.elementHandle(options));
    if (this.documentId !== documentId) throw new Error('The page has changed. Read it again.');
    return element as ElementHandle<Element>;
  }

  /**
   * Afterwards `documentId` stands for the document that the page shows, whose event can come late. A
   * page that asks something does not answer.
   */
  async noticeDocument(): Promise<void> {
    if (this.dialog) return;
    const answer = this.session.send('Page.getFrameTree').catch(() => {});
    await Promise.race([answer, wait(NOTICE_TIMEOUT_MS)]);
  }

  sendInput(...inputs: Parameters<InputQueue['send']>[0][]): void {
    for (const event of inputs) {
      this.inputQueue.send(event);
    }
  }

  chooseOption(id: string, index: number): Promise<void> {
    return this.selectLists.choose(id, index);
  }

  /**
   * Reloads the page. If it is the result of a submitted form, its address is opened instead, so
   * that the form is not sent again.
   */
  async reload(options: Parameters<Page['reload']>[0]): Promise<void> {
    const { entries, currentIndex } = await this.session.send('Page.getNavigationHistory');
    // A page that Chrome does not show again without sending its form has another address itself.
    const url = entries[currentIndex]?.url ?? '';
    const [address = ''] = url.split('#');
    // What stands behind "#" does not make it another page.
    const isSent = entries.some(
      (entry) => entry.transitionType === 'form_submit' && entry.url.split('#')[0] === address,
    );
    if (!isSent) await this.page.reload(options);
    else for (const one of new Set([address, url])) await this.page.goto(one, options);
  }

  /**
   * Reads title and address again. A page can change its address hundreds of times at once, so all
   * calls during a request share the next one.
   */
  refreshTitle(): Promise<void> {
    this.isTitleOutdated = true;
    this.titleRefresh ??= this.readTitle();
    return this.titleRefresh;
  }

  /** Goes back or forward by one page. Chrome can show that as it was before, from its cache. */
  async go(steps: number, options: Parameters<Page['goBack']>[0]): Promise<void> {
    const { documentId } = this;
    await (steps < 0 ? this.page.goBack(options) : this.page.goForward(options));
    await this.noticeDocument();
    this.isOutdated ||= this.documentId !== documentId;
  }

  /**
   * Returns the addresses in the larger frames of its own site. They tell which letter or contract a button
   * of the page is about.
   */
  async listFrames(): Promise<string[]> {
    const read = async (frame: Frame): Promise<string[]> => {
      const box = await (await frame.frameElement()).boundingBox();
      return box && Math.min(box.width, box.height) >= MIN_FRAME_SIZE ? [frame.url()] : [];
    };
    const site = getSite(this.page.url());
    const frames = this.page.frames().slice(1);
    const own = frames.filter((frame) => getSite(frame.url()) === site);
    return (await Promise.all(own.map((frame) => read(frame).catch(() => [])))).flat();
  }

  /** Returns the address to which somebody would go back or forward by some pages, if any. */
  async findEntry(steps: number): Promise<string | undefined> {
    const { currentIndex, entries } = await this.session.send('Page.getNavigationHistory');
    return entries[currentIndex + steps]?.url;
  }

  /** Tells the page that is shown from others. It may write something into its address meanwhile. */
  async readEntry(): Promise<string> {
    const { currentIndex, entries } = await this.session.send('Page.getNavigationHistory');
    return [this.documentId, currentIndex, entries.length].join(' ');
  }

  /** Asks the browser instead of the page, which may be busy. */
  private async readTitle(): Promise<void> {
    try {
      while (this.isTitleOutdated) {
        this.isTitleOutdated = false;
        const info = await this.session.send('Target.getTargetInfo').catch(() => null);
        if (!info) continue;
        const { title, url } = info.targetInfo;
        if (title === this.title && url === this.url) continue;
        Object.assign(this, { title, url });
        this.listener.onTabsChange();
      }
    } finally {
      this.titleRefresh = null;
    }
  }

  private setDialog(dialog: Dialog | null): void {
    this.dialog = dialog;
    this.listener.onDialogChange(this);
  }

  private clearRequests(): void {
    this.files.close();
    this.selectLists.clear();
  }
}
