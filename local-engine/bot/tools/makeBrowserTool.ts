import { scaleTimeout } from '../../base/scaleTimeout';
import type { Workspace } from '../../context';
import { canUseBrowser } from '../../integrations/browser/browserSettings';
import type { Deed } from '../../integrations/browser/deeds';
import type { OpenBrowser } from '../../integrations/browser/openBrowser';
import type { Tab } from '../../integrations/browser/tab';
import type { Turn } from '../turn/turn';
import { describeBrowserAction, getSite } from './browserActionTexts';
import {
  isAllowedBefore,
  type ReadApproval,
  requestActionApproval,
  requireSameApproval,
} from './browserApprovals';
import { getBrowser, runBrowserStep } from './browserSteps';
import type { BuiltInTool } from './builtInTools';

type Fields = Record<string, unknown>;

const ACTION_TIMEOUT = scaleTimeout(8000);
export const OPEN_TOOL = 'agent_browser_open';

const isBrowserReady = (w: Workspace, { botId, threadId }: Turn): boolean =>
  canUseBrowser(w, botId, threadId);

/** Shared fields of the tools that need an open page. */
export const openPageDefaults = {
  isReady: isBrowserReady,
  offeredAfter: OPEN_TOOL,
  findSite(turn: Turn): string | undefined {
    const tab = getBrowser(turn).findSeenTab(turn.threadId);
    return tab && getSite(tab);
  },
};

interface Context {
  turn: Turn;
  options: { signal: AbortSignal; timeout: number };
  /** Whether the user has agreed to this action, or always allows the site. */
  isAgreed: boolean;
}

interface BrowserToolOptions extends Omit<BuiltInTool, 'ask' | 'work' | 'isReady' | 'after'> {
  handlesDialog?: boolean;
  /** Returns what the bot does in the page. What the page then sends is judged by it. */
  readDeed: (tab: Tab, input: Fields) => Promise<Pick<Deed, 'kind' | 'control'>>;
  /** Returns what the user has to approve before the action, or null. */
  readApproval?: ReadApproval;
  /**
   * Waits until the page lets the action happen. Otherwise it could change between the check of the
   * approval and the action.
   */
  waitUntilReady?: (tab: Tab, input: Fields, options: Context['options']) => Promise<unknown>;
  perform: (browser: OpenBrowser, input: Fields, context: Context) => Promise<unknown>;
}

/** Creates a tool that acts on the page that the bot has last read. */
export const makeBrowserTool = ({
  readApproval,
  waitUntilReady,
  perform,
  handlesDialog,
  readDeed,
  ...tool
}: BrowserToolOptions): BuiltInTool => ({
  ...openPageDefaults,
  isLasting: ({ sends }) => sends === true,
  ...tool,
  ...(readApproval && {
    askFirst: (turn, _, call) => requestActionApproval(turn, readApproval, call),
  }),
  run: (turn, input, agreed) =>
    runBrowserStep(turn, {
      handlesDialog,
      isForSeenPage: !agreed,
      describe: (tab) => describeBrowserAction(turn, tool.name, tab, input),
      async work(browser, signal) {
        const { active, gate } = browser;
        const options = { signal, timeout: ACTION_TIMEOUT };
        if (agreed) await waitUntilReady?.(active, input, options);
        if (readApproval)
          await requireSameApproval(turn, readApproval, { tab: active, input, agreed });
        const isAgreed = agreed !== undefined || (await isAllowedBefore(turn, active, input));
        const deed = await readDeed(active, input);
        gate.onDeed(active.page, { ...deed, threadId: turn.threadId, isAgreed });
        await perform(browser, input, { turn, options, isAgreed });
      },
    }),
});
