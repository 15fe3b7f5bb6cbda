import { setTimeout as wait } from 'node:timers/promises';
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
const HELD_GRACE_MS = 2000;

const IS_OUTDATED =
  'The user has used the browser in the meantime, or the tab was closed, so nothing was done. This is how it looks now:';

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
  { active: { page }, gate }: OpenBrowser,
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
    const action = work();
    // A request can be held before the action has happened, which must not get lost then.
    const held = gate.waitForHeld().then(() => Promise.race([action, wait(HELD_GRACE_MS)]));
    await Promise.race([action, dialogOpened, held]);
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
    const [reason = ''] = hide(error.message).split(/\n(?:Call log|Browser logs):/);
    return reason === error.message ? error : new Error(reason);
  }
  const [reason = 'the page does not react'] =
    /^[^\n]*intercepts pointer events|(?:element is )?not (?:visible|enabled|editable|stable)|did not find some options/m.exec(
      hide(error.message),
    ) ?? [];
  return new Error(`Nothing was done: ${reason.replace(/^\W+/, '')}. Read the page again.`);
}

interface BrowserStep {
  /** The action. Without one, the step only reads the page. */
  work?: (browser: OpenBrowser, signal: AbortSignal) => Promise<unknown>;
  /**
   * The step only fits the tab that the bot has last read. If a person has used the browser since,
   * or the tab is closed, nothing is done.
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

/** A step that runs now, because no person controls the browser. */
interface RunningStep extends BrowserStep {
  turn: Turn;
  open: OpenBrowser;
  signal: AbortSignal;
}

/** Some pages never finish loading, and none does while a request is held. */
async function waitForLoad(
  { turn, open, signal }: RunningStep,
  { dialog, page }: Tab,
): Promise<void> {
  if (dialog || open.gate.findHeld(turn.threadId).length > 0) return;
  const loading = page.waitForLoadState('load', { timeout: LOAD_TIMEOUT, signal }).catch(() => {});
  await Promise.race([loading, open.gate.waitForHeld()]);
}

/**
 * Runs the action in a tab and waits for what it loads. Returns what the page says meanwhile, and
 * the action as the user reads it.
 */
async function act(
  step: RunningStep,
  tab: Tab,
): Promise<{ messages: string[]; done?: string | undefined }> {
  const { work, handlesDialog, describe, turn, open, signal } = step;
  if (!work) return { messages: [], done: await describe?.(tab) };
  if (tab.dialog && !handlesDialog) return { messages: [] };
  const action = await open.actIn(tab, async () => {
    const done = await describe?.(tab);
    const messages = await runOnPage(open, async () => work(open, signal));
    await turn.pause(500);
    await waitForLoad(step, tab);
    return { done, messages };
  });
  await waitForLoad(step, open.active);
  return action;
}

/** Returns why the page cannot be read: it may be about to navigate while a request is held. */
function findHeldNotice({ turn, open, keepsHeldRequests }: RunningStep): string | undefined {
  if (open.gate.findHeld(turn.threadId).length === 0) return undefined;
  if (getBrowserAccess(turn.w, turn.botId) !== 'act') return IS_REFUSED;
  return keepsHeldRequests ? IS_PARTLY_SENT : IS_HELD;
}

/** Gives the finished downloads to the user. */
async function takeDownloads(turn: Turn) {
  const { files, failed, late } = await getBrowser(turn).downloads.takeFinished(DOWNLOAD_TIMEOUT);
  const lines = [
    ...files.map(({ name }) => `The user has received the file ${name}.`),
    ...failed.map((name) => `The file ${name} could not be downloaded.`),
    ...late.map((name) => `The file ${name} is still on its way to the user.`),
  ];
  return { files, lines };
}

async function runStep(step: RunningStep): Promise<StepResult> {
  const { turn, open, signal } = step;
  const { w, threadId } = turn;
  const browser = getBrowser(turn);
  if (!step.keepsHeldRequests) open.gate.refuse(threadId);

  const seenTab = browser.findSeenTab(threadId);
  const isOutdated = step.isForSeenPage && !seenTab;
  const tab = seenTab ?? open.active;
  const { messages, done } = isOutdated ? { messages: [IS_OUTDATED] } : await act(step, tab);

  const notice = findHeldNotice(step) ?? (isOutdated ? undefined : step.resultText);
  // References belong to the tab that was read, and the page can open another one at any time.
  const readTab = notice ? tab : open.active;
  const reading = notice ?? formatPage(w, open, signal, step.part ?? 1);
  // A page whose next address is held does not react any more.
  const held = open.gate.waitForHeld().then(() => findHeldNotice(step));
  const answer = (await Promise.race([reading, held])) ?? (await reading);
  browser.threadTabs.saveSeen(threadId, readTab);

  const { files, lines } = await takeDownloads(turn);
  const hide = createVaultMask(w);
  return {
    text: hide([...messages, answer, ...lines].join('\n')),
    attachments: files.map((file) => toAttachment({ ...file, name: hide(file.name) })),
    done: done && hide(done),
  };
}

/**
 * Runs one step in the bot's browser and returns the text of the page afterwards. If the user
 * takes over the browser, the step waits until they give it back.
 */
export async function runBrowserStep(turn: Turn, step: BrowserStep): Promise<StepResult> {
  const { w, botId, threadId, signal } = turn;
  const waiting = translate(w, 'Waiting until you give the browser back');
  // The client knows this step name and shows a button to give the browser back.
  const whenHeld = () => turn.steps.setTitle(`wait_for_person · ${waiting}`);
  let { isForSeenPage } = step;
  for (;;) {
    try {
      return await getBrowser(turn).runBotStep({ threadId, signal, whenHeld }, (open, stop) => {
        turn.steps.setTitle();
        // The user may have switched the browser off while holding it.
        requireBrowser(w, botId, threadId);
        return runStep({ ...step, isForSeenPage, turn, open, signal: stop });
      });
    } catch (error) {
      if (!(error instanceof TakeoverError)) throw shortenError(error, createVaultMask(w));
      // An interrupted action is not repeated, because the page is another one afterwards.
      isForSeenPage = true;
    }
  }
}

export const openInBrowser = (turn: Turn, url: string, isAgreed = false): Promise<StepResult> =>
  runBrowserStep(turn, {
    handlesDialog: true,
    describe: () => formatBrowserAction(turn, 'agent_browser_open', url),
    async work(browser, signal) {
      await browser.active.dialog?.dismiss();
      const { active, gate } = browser;
      gate.onDeed(active.page, { threadId: turn.threadId, kind: 'look', control: '', isAgreed });
      await openPage(browser, active, { url, signal, timeoutMs: OPEN_TIMEOUT });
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
