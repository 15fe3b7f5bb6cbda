import { stripVTControlCharacters } from 'node:util';
import { ApiError } from '../../base/http/apiError';
import { scaleTimeout } from '../../base/scaleTimeout';
import { translate } from '../../base/texts/language';
import { TakeoverError } from '../../integrations/browser/browserControl';
import { BLANK_PAGE } from '../../integrations/browser/browserEvents';
import { requireBrowser } from '../../integrations/browser/browserSettings';
import type { OpenBrowser } from '../../integrations/browser/openBrowser';
import { openPage } from '../../integrations/browser/openPage';
import type { FormField } from '../../integrations/browser/page/fields';
import { saveScreenshot } from '../../integrations/browser/saveScreenshot';
import type { SeenElement } from '../../integrations/browser/seenElements';
import type { Tab } from '../../integrations/browser/tab';
import type { AttachmentRecord } from '../../wire';
import { toAttachment } from '../../workspaces/files/files';
import { createVaultMask } from '../../workspaces/vault/secrets';
import type { StepResult } from '../turn/steps';
import type { Turn } from '../turn/turn';
import { noteAsked } from './askedSignIn';
import { formatBrowserAction } from './browserActionTexts';
import { formatPage } from './formatPage';
import { noteToldAddresses } from './ownAddresses';
import { type Progress, runOnPage } from './runOnPage';

export const OPEN_TIMEOUT = scaleTimeout(30_000);
const LOAD_TIMEOUT = 5000;
const CONTENT_TIMEOUT = 3000;
const DOWNLOAD_TIMEOUT = 3000;

const IS_OUTDATED =
  'The user has used the browser in the meantime, or the tab was closed, so nothing was done. This is how it looks now:';

const IS_DONE = 'This was done, do not repeat it.';
/** The page may look as before for a while, or ask whether it really should. */
const WAS_AGREED = `${IS_DONE} If the page asks something about it, go on there.`;
const HAS_NOT_ANSWERED = `${IS_DONE} The page has not answered yet: read it again with agent_browser_snapshot.`;

export const getBrowser = ({ w, botId }: Turn) => w.browsers.getOrCreate(w, botId);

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
      hide(stripVTControlCharacters(error.message)),
    ) ?? [];
  return new Error(`Nothing was done: ${reason.replace(/^\W+/, '')}. Read the page again.`);
}

interface BrowserStep {
  /** The action. Without one, the step only reads the page. */
  work?: (browser: OpenBrowser, signal: AbortSignal, progress: Progress) => Promise<unknown>;
  /**
   * The step only fits the tab that the bot has last read. If a person has used the browser since,
   * or the tab is closed, nothing is done.
   */
  isForSeenPage?: boolean;
  /** The page that the user was asked about. */
  agreedPage?: SeenPage | undefined;
  part?: number;
  /** The step runs even if the page has an open dialog. */
  handlesDialog?: boolean;
  /** The result for the model, instead of the text of the page. */
  resultText?: string;
  /** Describes the action and its site for the user. */
  describe?: (tab: Tab) => string;
}

/** What a card keeps of its page, so that the step can follow in a browser that was closed since. */
export interface SeenPage {
  url: string;
  /** The entry of the browser's history. */
  entry: string;
  documentId: string;
  stepCount: number;
  /** What `Tab.listFrames()` has returned. */
  frames?: string[];
  /** The words around the element. */
  place?: string | undefined;
  /** What the press sends that nobody sees, with hashes of the values, which can be secrets. */
  hidden?: FormField[] | undefined;
  readAt: number;
  isBuying?: boolean | undefined;
  /** Whether it does something that cannot be taken back. */
  isSerious?: boolean;
  elements: [ref: string, element: SeenElement][];
}

/** A step that runs now, because no person controls the browser. */
interface RunningStep extends BrowserStep {
  turn: Turn;
  open: OpenBrowser;
  signal: AbortSignal;
  progress: Progress;
}

/** Some pages never finish loading, so it waits for each only once. */
async function waitForLoad(tab: Tab, signal?: AbortSignal): Promise<void> {
  if (tab.dialog || tab.endlessDocumentId === tab.documentId) return;
  await tab.page.waitForLoadState('load', { timeout: LOAD_TIMEOUT, signal }).catch(() => {
    tab.endlessDocumentId = tab.documentId;
  });
}

export async function reloadPage(tab: Tab, options: Parameters<Tab['reload']>[0]): Promise<void> {
  await tab.reload({ ...options, waitUntil: 'domcontentloaded' });
  await waitForLoad(tab);
  await tab.noticeDocument();
}

/** Opens the page of a card again if the browser was closed since the user was asked. */
async function reopenPage({ turn, open, agreedPage, signal }: RunningStep): Promise<void> {
  const browser = getBrowser(turn);
  if (!agreedPage || browser.findTab(turn.threadId)) return;
  const { url, elements } = agreedPage;
  if (open.active.page.url() !== url) {
    if (open.active.url !== BLANK_PAGE) await open.openTab();
    await openPage(open, open.active, { url, signal, timeoutMs: OPEN_TIMEOUT });
    await waitForLoad(open.active, signal);
  }
  await open.active.noticeDocument();
  open.active.seen = new Map(elements);
}

/** Runs the action in a tab and waits for what it loads. Returns what the page says meanwhile. */
async function act(step: RunningStep, tab: Tab): Promise<string[]> {
  const { work, handlesDialog, describe, turn, open, signal, progress } = step;
  if (describe) progress.text = describe(tab);
  if (!work || (tab.dialog && !handlesDialog)) return [];
  const messages = await open.actIn(tab, async () => {
    const run = (stop: AbortSignal) => work(open, stop, progress);
    const said = await runOnPage(open.active.page, run, step);
    await turn.pause(500);
    await waitForLoad(tab, signal);
    return said;
  });
  await waitForLoad(open.active, signal);
  return messages;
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

/** Many pages load their content later. Until then they are empty, or say little more than "Loading…". */
const isLoading = (text: string): boolean =>
  text.length < 300 &&
  /^(?:\(an empty page\)|(?:\(\w+\) )?\p{L}+(?: \p{L}+){0,2} ?(?:…|\.{3}))$/mu.test(text);

/** Reads the page. It stands still if it asks something in the meantime, which is read instead. */
async function readAnswer({ turn, open, signal, part = 1 }: RunningStep): Promise<string> {
  const { active } = open;
  const { page } = active;
  const deadline = performance.now() + CONTENT_TIMEOUT;
  const read = async (): Promise<string> => {
    const text = await formatPage(turn.w, open, signal, part);
    if (!isLoading(text) || text === active.lastingText) return text;
    if (performance.now() > deadline) {
      active.lastingText = text;
      return text;
    }
    await turn.pause(300);
    return read();
  };
  let onDialog = () => {};
  const question = new Promise<string>((resolve) => {
    onDialog = () => resolve(read());
  });
  page.on('dialog', onDialog);
  try {
    return await Promise.race([read(), question]);
  } finally {
    page.off('dialog', onDialog);
  }
}

async function runStep(step: RunningStep): Promise<StepResult> {
  const { turn, open, signal, progress } = step;
  const { w, threadId } = turn;
  const browser = getBrowser(turn);
  const wasDone = progress.isDone === true;

  await reopenPage(step);
  const seenTab = browser.findSeenTab(threadId);
  const isOutdated = step.isForSeenPage && !seenTab;
  const tab = seenTab ?? open.active;
  const messages = isOutdated ? [wasDone ? IS_DONE : IS_OUTDATED] : await act(step, tab);

  const notice = isOutdated ? undefined : step.resultText;
  // References belong to the tab that was read, and the page can open another one at any time.
  const readTab = notice ? tab : open.active;
  const answer =
    notice ??
    (await readAnswer(step).catch((error) => {
      signal.throwIfAborted();
      if (!progress.isDone) throw error;
      return HAS_NOT_ANSWERED;
    }));
  await readTab.noticeDocument();
  noteAsked(browser, tab, { answered: readTab, messages });
  browser.knownSites.noteText(readTab.url, answer);
  noteToldAddresses(w, [readTab.url]);
  browser.threadTabs.saveSeen(threadId, readTab);
  // What the page asks before an agreed press, or later, does not belong to it.
  if (step.agreedPage ? !progress.isDone : !tab.dialog) tab.agreed = null;
  else if (tab.agreed) tab.agreed.isDone = true;

  const hasNote = progress.isOnce && progress.isDone && !isOutdated && answer !== HAS_NOT_ANSWERED;
  const { files, lines } = await takeDownloads(turn);
  const hide = createVaultMask(w);
  const { text } = progress;
  return {
    text: hide([...(hasNote ? [WAS_AGREED] : []), ...messages, answer, ...lines].join('\n')),
    attachments: files.map((file) => toAttachment({ ...file, name: hide(file.name) })),
    done: isOutdated && !wasDone ? undefined : text && hide(text),
  };
}

/**
 * Runs one step in the bot's browser and returns the text of the page afterwards. If the user
 * takes over the browser, the step waits until they give it back.
 */
export async function runBrowserStep(turn: Turn, step: BrowserStep): Promise<StepResult> {
  const { w, botId, threadId, signal } = turn;
  const waiting = translate(w, 'Waiting until you give the browser back');
  // The client knows these step names. With the first one, it shows a button to give the browser back.
  const whenHeld = () => turn.steps.setTitle(`wait_for_person · ${waiting}`);
  const whenFull = (reason: string) => turn.steps.setTitle(`wait_for_browser · ${reason}`);
  const progress: Progress = {};
  let { isForSeenPage } = step;
  const isAgreed = step.agreedPage !== undefined;
  const options = { threadId, signal, whenHeld, whenFull, isAgreed };
  for (;;) {
    try {
      return await getBrowser(turn).runBotStep(options, (open, stop) => {
        turn.steps.setTitle();
        // The user may have switched the browser off while holding it.
        requireBrowser(w, botId, threadId);
        return runStep({ ...step, isForSeenPage, turn, open, signal: stop, progress });
      });
    } catch (error) {
      if (!(error instanceof TakeoverError)) throw shortenError(error, createVaultMask(w));
      // An interrupted action is not repeated, because the page is another one afterwards.
      isForSeenPage = true;
    }
  }
}

/** Shows the live page to the user. A model that can see images also gets a screenshot. */
export async function showScreenshot(turn: Turn): Promise<StepResult> {
  const attachments: AttachmentRecord[] = [];
  const result = await runBrowserStep(turn, {
    resultText: 'The user can see the page live.',
    describe: ({ url }) => formatBrowserAction(turn, 'agent_browser_screenshot', url),
    async work({ active }) {
      attachments.push(await saveScreenshot(turn.w, turn.botId, active));
      getBrowser(turn).knownSites.noteSeen(active.url);
    },
  });
  if (attachments.length === 0) return result;
  return { ...result, storeBelow: () => turn.post({ kind: 'screen', text: '', attachments }) };
}
