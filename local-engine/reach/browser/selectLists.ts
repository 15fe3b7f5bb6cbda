import type { BrowserContext, CDPSession, Frame, Page } from 'playwright-core';
import { newId } from '../../base/ids';
import script from './watchLists.js?raw';

const WORLD = 'tolva';

/** A list of options that a person has opened in a page. */
export interface SelectList {
  id: string;
  options: { label: string; disabled: boolean }[];
  selectedIndex: number;
}

export interface TextField {
  isSecret: boolean;
}

/** Hears which lists of options are opened in a page, and which fields for a text are pressed. */
export class SelectLists {
  open: SelectList | null = null;
  private answer: (index: number) => Promise<unknown> = async () => {};

  constructor(
    private readonly whenChanged: (list: SelectList | null) => void,
    private readonly whenPressed: (field: TextField) => void,
  ) {}

  /** A frame of another site has a session of its own; the page speaks for all others. */
  async watch(context: BrowserContext, place: Page | Frame): Promise<void> {
    const session = await context.newCDPSession(place).catch(() => null);
    if (!session) return;
    session.on('Runtime.bindingCalled', ({ payload, executionContextId }) =>
      this.hear(session, payload, executionContextId),
    );
    await session.send('Runtime.enable');
    await session.send('Runtime.addBinding', {
      name: 'tolvaList',
      executionContextName: WORLD,
    });
    await session.send('Page.enable');
    await session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `{${script}}`,
      worldName: WORLD,
      runImmediately: true,
    });
  }

  /** Takes an option by its place; below zero the list closes without a choice. */
  async choose(id: string, index: number): Promise<void> {
    if (this.open?.id === id) await this.answer(index);
  }

  forget(): void {
    if (this.open) this.change(null);
  }

  private hear(session: CDPSession, payload: string, contextId: number): void {
    const list = JSON.parse(payload);
    if (list?.takesText) {
      this.whenPressed({ isSecret: list.isSecret === true });
      return;
    }
    this.answer = (index) =>
      session.send('Runtime.evaluate', { expression: `chooseOption(${index})`, contextId });
    this.change(list && { id: newId(), ...list });
  }

  private change(list: SelectList | null): void {
    this.open = list;
    this.whenChanged(list);
  }
}
