import type { BrowserContext, CDPSession, Frame, Page } from 'playwright-core';
import { newId } from '../../base/ids';
import script from './watchFields.js?raw';

const ISOLATED_WORLD = 'tolva';

export interface SelectList {
  id: string;
  options: { label: string; disabled: boolean }[];
  selectedIndex: number;
}

export interface TextField {
  isSecret: boolean;
}

/**
 * Reports which `<select>` elements and windows are opened in a page, which text fields are clicked,
 * and what is pressed.
 */
export class SelectLists {
  open: SelectList | null = null;
  private readonly watched = new WeakSet<Page | Frame>();
  private sendChoice: (index: number) => Promise<unknown> = async () => {};

  constructor(
    private readonly onListChange: (list: SelectList | null) => void,
    private readonly onTextFieldClick: (field: TextField) => void,
    private readonly onPress: (address: string) => void,
    private readonly onWrite: () => void,
    private readonly onWindowOpen: () => void,
  ) {}

  /**
   * Call it for the page, and for each of its frames whenever that navigates. A frame from another
   * site needs a DevTools session of its own, which stays when the frame navigates again. For all
   * other frames no session can be created, and the session of the page covers them.
   */
  async watch(context: BrowserContext, target: Page | Frame): Promise<void> {
    if (this.watched.has(target)) return;
    this.watched.add(target);
    const session = await context.newCDPSession(target).catch(() => null);
    if (!session) {
      this.watched.delete(target);
      return;
    }
    session.on('close', () => this.watched.delete(target));
    session.on('Page.windowOpen', this.onWindowOpen);
    session.on('Runtime.bindingCalled', ({ payload, executionContextId }) =>
      this.handleMessage(session, payload, executionContextId),
    );
    await session.send('Runtime.enable');
    await session.send('Runtime.addBinding', {
      name: 'tolvaList',
      executionContextName: ISOLATED_WORLD,
    });
    await session.send('Page.enable');
    await session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `{${script}}`,
      worldName: ISOLATED_WORLD,
      runImmediately: true,
    });
  }

  /** Chooses an option by its index. A negative index closes the list without a choice. */
  async choose(id: string, index: number): Promise<void> {
    if (this.open?.id === id) await this.sendChoice(index);
  }

  clear(): void {
    if (this.open) this.setOpen(null);
  }

  private handleMessage(session: CDPSession, payload: string, contextId: number): void {
    const list = JSON.parse(payload);
    if (list?.pressedIn) {
      this.onPress(list.pressedIn);
      return;
    }
    if (list?.isWriting) {
      this.onWrite();
      return;
    }
    if (list?.takesText) {
      this.onTextFieldClick({ isSecret: list.isSecret === true });
      return;
    }
    this.sendChoice = (index) =>
      session.send('Runtime.evaluate', { expression: `chooseOption(${index})`, contextId });
    this.setOpen(list && { id: newId(), ...list });
  }

  private setOpen(list: SelectList | null): void {
    this.open = list;
    this.onListChange(list);
  }
}
