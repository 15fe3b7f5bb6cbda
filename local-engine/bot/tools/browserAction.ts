import { patient } from '../../base/patience';
import type { Workspace } from '../../context';
import { mayBrowse } from '../../reach/browser/access';
import type { OpenBrowser } from '../../reach/browser/openBrowser';
import type { Sequel } from '../../reach/browser/sending';
import type { Tab } from '../../reach/browser/tab';
import { whoAllows } from '../asking/permission';
import type { Turn } from '../turn/turn';
import { readDeed } from './browserDeeds';
import { workInBrowser } from './browserSteps';
import { allowKeyOf, askForWish, needSameWish, type ReadWish } from './browserWishes';
import type { OwnTool } from './tools';

type Fields = Record<string, unknown>;

const REACTS_WITHIN = patient(8000);
export const OPEN = 'agent_browser_open';

export const mayUseBrowser = (w: Workspace, { botId, threadId }: Turn): boolean =>
  mayBrowse(w, botId, threadId);

/** What tools have in common that need an open page. */
export const inBrowser = { isReady: mayUseBrowser, after: OPEN };

interface Context {
  turn: Turn;
  options: { signal: AbortSignal; timeout: number };
}

interface Action extends Omit<OwnTool, 'ask' | 'work' | 'isReady' | 'after'> {
  endsDialog?: boolean;
  /** It shows another page instead of using this one. */
  isMoving?: boolean;
  /** What may follow, by what the page says. */
  sequel?: (tab: Tab, input: Fields) => Promise<Sequel>;
  /** What the user must agree to, if anything. */
  wish?: ReadWish;
  act: (browser: OpenBrowser, input: Fields, context: Context) => Promise<unknown>;
}

/** A tool that does something in the page which the bot has seen. */
export const makeAction = ({
  wish,
  act,
  endsDialog,
  isMoving,
  sequel,
  ...tool
}: Action): OwnTool => ({
  ...inBrowser,
  ...tool,
  ...(wish && { ask: (turn, _, call) => askForWish(turn, wish, call) }),
  work: (turn, input, agreed) =>
    workInBrowser(turn, {
      endsDialog,
      isForSeenPage: !agreed,
      deed: (tab) => readDeed(turn, tool.name, tab, input),
      async work(browser, signal) {
        const { active, holding } = browser;
        if (wish) await needSameWish(turn, wish, { tab: active, input, agreed });
        if (agreed || whoAllows(turn, allowKeyOf(active))) holding.free();
        else if (isMoving) holding.leave();
        else await holding.hold(turn.threadId, await sequel?.(active, input));
        await act(browser, input, { turn, options: { signal, timeout: REACTS_WITHIN } });
        if (isMoving) holding.read();
      },
    }),
});
