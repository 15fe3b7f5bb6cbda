import { setTimeout as wait } from 'node:timers/promises';
import { shortenText } from '../../../src/engine/shortenText';
import type { Fields } from '../../base/http/input';
import { hashOf } from '../../base/ids';
import { scaleTimeout } from '../../base/scaleTimeout';
import type { Workspace } from '../../context';
import { canUseBrowser } from '../../integrations/browser/browserSettings';
import { evaluateIsolated, type PageScript } from '../../integrations/browser/evaluateIsolated';
import type { OpenBrowser } from '../../integrations/browser/openBrowser';
import { PRESSED } from '../../integrations/browser/page/listTexts';
import type { Tab } from '../../integrations/browser/tab';
import { readDrawn } from '../../integrations/browser/whileThere';
import { hideVaultValues } from '../../workspaces/vault/secrets';
import type { BuiltInTool } from '../tools/builtInTools';
import type { Turn } from '../turn/turn';
import { formatBrowserAction } from './browserActionTexts';
import {
  changesSomething,
  isUserKnown,
  type PageStep,
  prepareStep,
  requestStepApproval,
} from './browserApprovals';
import { getBrowser, reloadPage, runBrowserStep, type SeenPage } from './browserSteps';
import { takeCardPicture } from './cardPicture';
import type { Progress } from './runOnPage';
import type { StepFacts } from './samePlace';
import { noteSentLogin } from './signInSteps';
import { forgetSent, holdsOthersText, type SentForm } from './unsentTexts';

const ACTION_TIMEOUT = scaleTimeout(8000);
const MAX_PAGE_AGE_MS = 60 * 60_000;
const FRAME_TIMEOUT = scaleTimeout(1000);
/** How much a question of a page says of the press before it. */
const MAX_PRESSED = 200;
export const OPEN_TOOL = 'agent_browser_open';

const isBrowserReady = (w: Workspace, { botId, threadId }: Turn): boolean =>
  canUseBrowser(w, botId, threadId);

/**
 * Returns a hash of what a call does on which page. The words of the elements stand for their
 * references, which change, and what the model says of them is left out.
 */
function hashAct(turn: Turn, { what, ...input }: Fields): string {
  const tab = turn.w.browsers.find(turn.botId)?.findTab(turn.threadId);
  const name = (_: string, value: unknown) => {
    const element = tab?.seen.get(String(value));
    return element ? [element.role, element.name, element.isEntry ? element.around : ''] : value;
  };
  const page = tab?.url.replace(/[?#].*/, '') ?? '';
  return hashOf(`${page} ${JSON.stringify(input, name)}`);
}

/** Shared fields of the tools that need an open page. */
export const openPageDefaults = {
  isReady: isBrowserReady,
  offeredAfter: OPEN_TOOL,
  hashAct,
};

export interface StepContext {
  turn: Turn;
  step: PageStep;
  facts: StepFacts;
  options: { signal: AbortSignal; timeout: number };
  progress: Progress;
  /** The document for which the step was read, and what it was asking then. */
  documentId: string;
  dialog: Tab['dialog'];
  /** Whether the user may have been known there when it began. */
  wasKnown: boolean;
}

interface BrowserToolOptions extends Omit<BuiltInTool, 'isReady' | 'run' | 'askFirst'> {
  handlesDialog?: boolean;
  /** Reads what the step would do in the page as it is now. */
  readStep: (turn: Turn, tab: Tab, input: Fields) => Promise<PageStep>;
  perform: (browser: OpenBrowser, input: Fields, context: StepContext) => Promise<unknown>;
}

/** Whether a page and its frames can be loaded again without losing what somebody has filled in. */
async function isEmpty({ page }: Tab): Promise<boolean> {
  const read = (_: Element, __: null, script: PageScript) => !script.isFilledIn();
  const [main, ...frames] = page.frames().map((frame, index) => {
    const timeout = index === 0 ? ACTION_TIMEOUT : FRAME_TIMEOUT;
    return evaluateIsolated(frame.locator(':root'), read, null, { timeout });
  });
  // A frame that does not answer is mostly an advertisement.
  const answers = [main, ...frames.map((answer) => answer.catch(() => true))];
  return !(await Promise.all(answers)).includes(false);
}

const IS_DISABLED =
  'Nothing was done: this cannot be pressed now. The page may first need something else, such as a choice or a text.';

/** How long a page may keep a button disabled, for example while it saves something. */
const DISABLED_MS = scaleTimeout(2000);

/** Throws if a press cannot reach its button, so that nobody is asked about it. */
async function requireEnabled({ isPress, fields, elements }: PageStep): Promise<void> {
  const [pressed] = isPress && !fields ? (elements ?? []) : [];
  const isEnabled = () => pressed?.isEnabled({ timeout: DISABLED_MS }).catch(() => true) ?? true;
  const deadline = performance.now() + DISABLED_MS;
  while (!(await isEnabled())) {
    if (performance.now() > deadline) throw new Error(IS_DISABLED);
    await wait(100);
  }
}

/** What `isLasting()` has read for `askFirst()`, because reading a large page takes long. */
const steps = new WeakMap<Fields, PageStep | undefined>();

/** Creates a tool that acts on the page that the bot has last read. */
export const makeBrowserTool = ({
  readStep,
  perform,
  handlesDialog,
  ...tool
}: BrowserToolOptions): BuiltInTool => ({
  ...openPageDefaults,
  ...tool,
  async isLasting(input, turn) {
    const tab = getBrowser(turn).findSeenTab(turn.threadId);
    // If the page has changed, the step itself fails and reports it.
    const step = tab && (await readDrawn(() => readStep(turn, tab, input)).catch(() => undefined));
    steps.set(input, step);
    return step !== undefined && changesSomething(turn, step);
  },
  async askFirst(turn, input, call) {
    let step = steps.get(input);
    const tab = getBrowser(turn).findSeenTab(turn.threadId);
    if (!step || !tab) return null;
    return readDrawn(async () => {
      const drawn = step ?? (await readStep(turn, tab, input));
      step = undefined;
      const question = await requestStepApproval(turn, drawn, call);
      if (question) await requireEnabled(drawn);
      return question && { ...question, cardPicture: await takeCardPicture(turn, drawn) };
    });
  },
  async run(turn, input, agreed) {
    const page = agreed?.page as SeenPage | undefined;
    let pressed: { tab: Tab; form: SentForm } | undefined;
    const result = await runBrowserStep(turn, {
      handlesDialog,
      isForSeenPage: !agreed,
      agreedPage: page,
      async work(browser, signal, progress) {
        const { active } = browser;
        const options = { signal, timeout: ACTION_TIMEOUT };
        // A basket or a request can have changed on its server since. Who comes back to its page can see an
        // old one. What somebody has filled in there would be lost, so only an old order is worth that.
        const isOld = page && turn.w.clock.now() - page.readAt > MAX_PAGE_AGE_MS;
        const canDiffer =
          page && (active.isOutdated || (isOld && (page.isBuying || page.isSerious)));
        if (canDiffer && !active.dialog && ((isOld && page.isBuying) || (await isEmpty(active))))
          await reloadPage(active, options);
        const { documentId, dialog } = active;
        const readAgain = () => readDrawn(() => readStep(turn, active, input));
        const { step, facts } = await readDrawn(async () => {
          const read = await readStep(turn, active, input);
          progress.text = formatBrowserAction(turn, tool.name, active.url, read.name);
          return {
            step: read,
            facts: await prepareStep(turn, read, active, { agreed, readAgain }),
          };
        });
        const wasKnown = await isUserKnown(turn, step.receivers);
        // A longer permission also covers what may well be repeated, such as "Load more".
        progress.isOnce =
          agreed !== undefined ||
          step.deed === 'repeat' ||
          (facts.needsYes && step.deed !== 'press');
        const isAgreedPress = agreed !== undefined && step.isPress && !handlesDialog;
        const label = String(step.values?.label ?? '');
        if (step.isPress && !handlesDialog)
          active.pressed = shortenText(
            hideVaultValues(
              turn.w,
              [label, facts.place.text.replaceAll(PRESSED, '').trim()].filter(Boolean).join(' – '),
            ),
            MAX_PRESSED,
          );
        const { wish = active.pressed, receivers } = step;
        const isFree = step.isPress && !facts.needsYes && !wasKnown;
        active.freePress =
          isFree && wish ? { text: wish, receivers, isLink: step.deed === 'read' } : undefined;
        const { entry = '', question = '' } = step;
        if (isAgreedPress)
          active.agreed = { label, entry, question, turnId: turn.id, isDone: false };
        else if (step.deed !== 'repeat') active.agreed = null;
        progress.keepsPage =
          /^(?:read|tell)$/.test(step.deed) ||
          (step.deed === 'press' &&
            !step.sent?.length &&
            (await holdsOthersText(turn, active, { step, isAgreed: agreed !== undefined })));
        if (step.isPress) {
          // The page can ask for a file in the name of a chat that this press leaves.
          active.files.close();
          browser.outdateOthers(active);
        }
        // Where the page goes from here, the address that was opened does not lead.
        const { signInWays, freePresses } = getBrowser(turn);
        signInWays.begin(null);
        try {
          await perform(browser, input, {
            turn,
            step,
            facts,
            options,
            progress,
            documentId,
            dialog,
            wasKnown,
          });
          progress.isDone = true;
        } finally {
          // A press that has failed leaves the page as a card that waits has shown it.
          const hasActed = progress.isDone || step.fields !== undefined;
          if (hasActed && !agreed && tool.name !== 'agent_browser_tabs') active.stepCount += 1;
        }
        // What is opened sends no text yet.
        if (agreed && step.deed === 'search')
          getBrowser(turn).unread.remove(step.receivers, step.fields);
        else if (agreed && step.isPress && !step.onlyOpens)
          pressed = { tab: active, form: { urls: step.receivers, sent: step.sent ?? [] } };
        if (step.deed === 'repeat') active.agreed = null;
        if (step.isPress) noteSentLogin(turn, active, step);
        freePresses.remove(...(step.completed?.addresses ?? []));
        if (isAgreedPress || step.link) active.opened = [];
      },
    });
    if (pressed) await forgetSent(turn, pressed.tab, pressed.form);
    return result;
  },
});
