import type { Dialog } from 'playwright-core';
import { ApiError } from '../../base/http/apiError';
import { scaleTimeout } from '../../base/scaleTimeout';
import { translate } from '../../base/texts/language';
import { TakeoverError } from '../../integrations/browser/browserControl';
import { requireBrowser } from '../../integrations/browser/browserSettings';
import type { OpenBrowser } from '../../integrations/browser/openBrowser';
import { openPage } from '../../integrations/browser/openPage';
import { saveScreenshot } from '../../integrations/browser/saveScreenshot';
import type { Tab } from '../../integrations/browser/tab';
import { getBrowserAccess } from '../../sharing/loan';
import type { AttachmentRecord } from '../../wire';
import { toAttachment } from '../../workspaces/files/files';
import { createVaultMask } from '../../workspaces/vault/secrets';
import type { StepResult } from '../turn/steps';
import type { Turn } from '../turn/turn';
import { formatBrowserAction } from './browserActionTexts';
import { formatPage } from './formatPage';

const OPEN_TIMEOUT = scaleTimeout(30_000);
const LOAD_TIMEOUT = 5000;
const DOWNLOAD_TIMEOUT = 3000;

const WAS_USED =
  'The user has used the browser in the meantime, so nothing was done. This is how it looks now:';

const IS_HELD =
  'The page is trying to send something. Nothing has been sent yet: the user is asked first.';

const IS_PARTLY_SENT =
  'What the user agreed to is sent. The page is trying to send more: the user is asked first.';

const IS_REFUSED =
  'The page is trying to send something. Nothing was sent: your owner only lets you look at pages.';

export const getBrowser = ({ w, botId }: Turn) => w.browsers.getOrCreate(w, botId);

const isQuestion = (dialog: Dialog): boolean => /^(confirm|prompt)$/.test(dialog.type());

/**
 * Runs an action on the page. It ends early if the page opens a confirm or prompt dialog or if a
 * request is held for approval. Alerts are accepted, and their texts are returned.
 */
async function runOnPage(
  { active: { page }, interceptor }: OpenBrowser,
  work: () => Promise<unknown>,
): Promise<string[]> {
  const messages: string[] = [];
  let stop = () => {};
  const dialogOpened = new Promise<void>((resolve) => {
    stop = resolve;
  });
  const handleDialog = (dialog: Dialog) => {
    if (isQuestion(dialog)) return stop();
    if (dialog.type() === 'alert') messages.push(`The page says: “${dialog.message()}”`);
    void dialog.accept().catch(() => {});
  };
  page.on('dialog', handleDialog);
  try {
    await Promise.race([work(), dialogOpened, interceptor.waitForHeld()]);
  } finally {
    page.off('dialog', handleDialog);
  }
  return messages;
}

/**
 * The errors of Playwright list every attempt, with the text that was typed. The model only needs
 * the reason.
 */
function shortenError(error: unknown, hide: (text: string) => string): unknown {
  if (!(error instanceof Error) || error instanceof ApiError) return error;
  if (error.name !== 'TimeoutError') {
    const [reason = ''] = error.message.split(/\n(?:Call log|Browser logs):/);
    const text = hide(reason);
    return text === error.message ? error : new Error(text);
  }
  const [reason = 'the page does not react'] =
    /^[^\n]*intercepts pointer events|(?:element is )?not (?:visible|enabled|editable|stable)|did not find some options/m.exec(
      error.message,
    ) ?? [];
  return new Error(`Nothing was done: ${hide(reason.replace(/^\W+/, ''))}. Read the page again.`);
}

interface BrowserStep {
  /** The action. Without one, the step only reads the page. */
  work?: (browser: OpenBrowser, signal: AbortSignal) => Promise<unknown>;
  /**
   * The step only fits the page that the bot has last read. If the page has changed since,
   * nothing is done.
   */
  isForSeenPage?: boolean;
  part?: number;
  /** The step runs even if the page has an open dialog. */
  handlesDialog?: boolean;
  /** Keeps the requests that wait for approval. Any other step cancels them. */
  keepsHeldRequests?: boolean;
  /** The result for the model, instead of the text of the page. */
  resultText?: string;
  /** Describes the action and its site for the user. */
  describe?: (tab: Tab) => string | Promise<string>;
}

/**
 * Runs one step in the bot's browser and returns the text of the page afterwards. If the user
 * takes over the browser, the step waits until they give it back.
 */
export async function runBrowserStep(turn: Turn, step: BrowserStep): Promise<StepResult> {
  const { threadId, signal } = turn;
  const browser = getBrowser(turn);
  const waiting = translate(turn.w, 'Waiting until you give the browser back');
  // The client knows this step name and shows a button to give the browser back.
  const whenHeld = () => turn.steps.setTitle(`wait_for_person · ${waiting}`);
  const hide = createVaultMask(turn.w);
  let wasInterrupted = false;
  for (;;) {
    try {
      return await browser.runBotStep({ threadId, signal, whenHeld }, async (open, stop) => {
        turn.steps.setTitle();
        // The user may have switched the browser off while holding it.
        requireBrowser(turn.w, turn.botId, threadId);
        const isOutdated =
          wasInterrupted || (step.isForSeenPage && !browser.threadTabs.isUnchangedFor(threadId));
        const isHeldUp = step.work && !step.handlesDialog && open.active.dialog;
        const done = isOutdated || isHeldUp ? undefined : await step.describe?.(open.active);
        const lines: string[] = [];
        if (!step.keepsHeldRequests) await open.interceptor.abort(threadId);
        if (isOutdated) lines.push(WAS_USED);
        else if (step.work && !isHeldUp) {
          lines.push(...(await runOnPage(open, async () => step.work?.(open, stop))));
          await turn.pause(500);
          // Some pages never finish loading, so the wait has a time limit.
          const options = { timeout: LOAD_TIMEOUT, signal: stop };
          if (!open.active.dialog)
            await open.active.page.waitForLoadState('load', options).catch(() => {});
        }
        // While a request is held, the page may be about to navigate and cannot be read.
        const isAllowed = getBrowserAccess(turn.w, turn.botId) === 'act';
        const held = isAllowed ? (step.keepsHeldRequests ? IS_PARTLY_SENT : IS_HELD) : IS_REFUSED;
        const isHeld = open.interceptor.findHeld(threadId).length > 0 && held;
        // A tab that the page opens meanwhile is shown at once, but the bot has not read it.
        const seen = open.active;
        const answer = isHeld || (!wasInterrupted && step.resultText);
        lines.push(answer || (await formatPage(turn.w, open, stop, step.part ?? 1)));
        browser.threadTabs.saveSeen(threadId, seen);
        const { files, failed, late } = await browser.downloads.takeFinished(DOWNLOAD_TIMEOUT);
        for (const { name } of files) lines.push(`The user has received the file ${name}.`);
        for (const name of failed) lines.push(`The file ${name} could not be downloaded.`);
        for (const name of late) lines.push(`The file ${name} is still on its way to the user.`);
        const attachments = files.map((file) => toAttachment({ ...file, name: hide(file.name) }));
        return { text: hide(lines.join('\n')), attachments, done: done && hide(done) };
      });
    } catch (error) {
      if (!(error instanceof TakeoverError)) throw shortenError(error, hide);
      wasInterrupted = true;
    }
  }
}

export const openInBrowser = (turn: Turn, url: string, isAgreed = false): Promise<StepResult> =>
  runBrowserStep(turn, {
    handlesDialog: true,
    describe: () => formatBrowserAction(turn, 'agent_browser_open', url),
    async work(browser, signal) {
      await browser.active.dialog?.dismiss();
      const { active, interceptor } = browser;
      if (isAgreed) await interceptor.startApproved(active.page, turn.threadId);
      else interceptor.holdOrdersOnly(active.page);
      await openPage(browser, active, { url, signal, timeoutMs: OPEN_TIMEOUT });
      interceptor.allowPageRequests(active.page);
    },
  });

/** Shows the live page to the user. A model that can see images also gets a screenshot. */
export async function showScreenshot(turn: Turn): Promise<StepResult> {
  const attachments: AttachmentRecord[] = [];
  const result = await runBrowserStep(turn, {
    resultText: 'The user can see the page live.',
    describe: ({ url }) => formatBrowserAction(turn, 'agent_browser_screenshot', url),
    async work({ active }) {
      attachments.push(await saveScreenshot(turn.w, turn.botId, active));
    },
  });
  if (attachments.length === 0) return result;
  return { ...result, storeBelow: () => turn.post({ kind: 'screen', text: '', attachments }) };
}
