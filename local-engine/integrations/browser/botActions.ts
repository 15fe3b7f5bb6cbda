import type { Page } from 'playwright-core';
import type { PressOutcome } from './press';
import { getRequestEffect, getSite, hasOrderAddress, type SentRequest } from './requestEffect';

/** The last thing that a bot or a person has done in a page. */
export interface PageAction {
  /** Empty for a person, and after a bot has only opened the page. */
  threadId: string;
  page: Page;
  /** What may follow. Everything may pass after an `approved` action. */
  outcome: PressOutcome | 'approved';
  /** Whether a bot has pressed something that may send the same as an earlier press. */
  isPress: boolean;
  startedAt: number;
}

/**
 * How long requests are attributed to an action. Later ones are not held back, unless they repeat a
 * stopped request.
 */
const ACTION_DURATION_MS = 30_000;

/** Whether a request belongs to what was expected from the action, so that it needs no question. */
export function isExpected({ outcome }: PageAction, sent: SentRequest): boolean {
  if (outcome === 'more') return !hasOrderAddress(sent);
  // Many pages load the next page with a request whose address does not say what it does. If a
  // next page is expected, such requests may pass.
  if (outcome === 'page') return getRequestEffect(sent) === 'unclear';
  return outcome === 'approved';
}

/** Finds out which action has caused a request. */
export class BotActions {
  private readonly byPage = new Map<Page, PageAction>();

  set(page: Page, action: Omit<PageAction, 'page' | 'startedAt'>): void {
    // The latest action stands last.
    this.byPage.delete(page);
    this.byPage.set(page, { ...action, page, startedAt: performance.now() });
  }

  get(page: Page): PageAction | undefined {
    return this.list().find((action) => action.page === page);
  }

  get isBotActive(): boolean {
    return this.list().some(({ threadId }) => threadId !== '');
  }

  /**
   * An action can also cause requests of workers, of other tabs of the same site, and of a page that
   * it has opened. Conversations that use other sites do not notice it.
   */
  async findCause(sender: Page | null, from: string): Promise<PageAction | undefined> {
    const own = sender && this.get(sender);
    if (own) return own;
    // Everything that an approved action causes may pass, but only in its own page.
    const others = this.list().filter(({ outcome }) => !sender || outcome !== 'approved');
    const onSite = others.findLast(({ page }) => !from || getSite(page.url()) === getSite(from));
    if (onSite || others.length === 0) return onSite;
    const opener = await sender?.opener();
    return others.find(({ page }) => page === opener);
  }

  private list(): PageAction[] {
    const oldest = performance.now() - ACTION_DURATION_MS;
    for (const [page, { startedAt }] of this.byPage)
      if (startedAt < oldest || page.isClosed()) this.byPage.delete(page);
    return [...this.byPage.values()];
  }
}
