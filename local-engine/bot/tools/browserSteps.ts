import type { Dialog } from 'playwright-core';
import { patient } from '../../base/patience';
import { phrase } from '../../base/words/language';
import { attachmentOf } from '../../homes/files/files';
import { TakenOver } from '../../reach/browser/control';
import type { OpenBrowser } from '../../reach/browser/openBrowser';
import { openPage } from '../../reach/browser/openPage';
import { takePicture } from '../../reach/browser/pictures';
import type { Tab } from '../../reach/browser/tab';
import { browserRight } from '../../sharing/loan';
import type { StepResult } from '../turn/steps';
import type { Turn } from '../turn/turn';
import { tellDeed } from './browserDeeds';
import { tellPage } from './tellPage';

const OPENS_WITHIN = patient(30_000);
const LOADS_WITHIN = 5000;
const SAVES_WITHIN = 3000;

const WAS_USED =
  'The user has used the browser in the meantime, so nothing was done. This is how it looks now:';

const IS_HELD =
  'The page wants to send something away now. Nothing has left yet: the user is asked first.';

const IS_REFUSED =
  'The page wants to send something away now. Nothing has left: whoever lends you lets you only look at pages.';

export const browserOf = ({ w, botId }: Turn) => w.browsers.of(w, botId);

const isQuestion = (dialog: Dialog): boolean => /^(confirm|prompt)$/.test(dialog.type());

/** Works with a page. A question of the page ends it early, and so does what waits for a yes; what a
 * page only says is noted. */
async function workWith(
  { active: { page }, holding }: OpenBrowser,
  work: () => Promise<unknown>,
): Promise<string[]> {
  const said: string[] = [];
  let stop = () => {};
  const asked = new Promise<void>((resolve) => {
    stop = resolve;
  });
  const hear = (dialog: Dialog) => {
    if (isQuestion(dialog)) return stop();
    if (dialog.type() === 'alert') said.push(`The page says: “${dialog.message()}”`);
    void dialog.accept().catch(() => {});
  };
  page.on('dialog', hear);
  try {
    await Promise.race([work(), asked, holding.next()]);
  } finally {
    page.off('dialog', hear);
  }
  return said;
}

/** A model needs the reason, not the twenty lines that were tried. */
function inShort(error: unknown): unknown {
  if (!(error instanceof Error) || error.name !== 'TimeoutError') return error;
  const [reason = 'the page does not react'] =
    /^[^\n]*intercepts pointer events|(?:element is )?not (?:visible|enabled|editable|stable)|did not find some options/m.exec(
      error.message,
    ) ?? [];
  return new Error(`Nothing was done: ${reason.replace(/^\W+/, '')}. Read the page anew.`);
}

interface Step {
  /** Does something in the page that is shown. */
  work?: (browser: OpenBrowser, signal: AbortSignal) => Promise<unknown>;
  /** It was chosen for a page that the bot has seen, and fits no other. */
  isForSeenPage?: boolean;
  part?: number;
  /** It goes on although the page asks something. */
  endsDialog?: boolean;
  /** What the page wanted to send still waits for a yes; any other step says no to it. */
  keepsHeld?: boolean;
  /** What is told in place of the page. */
  answer?: string;
  /** What is done and where, for the user. */
  deed?: (tab: Tab) => string | Promise<string>;
}

/** Lets a bot use its browser once, and tells what it looks like afterwards. */
export async function workInBrowser(turn: Turn, step: Step): Promise<StepResult> {
  const { threadId, signal } = turn;
  const browser = browserOf(turn);
  const waiting = phrase(turn.w, 'Waiting until you give the browser back');
  // The client knows this name, and offers to give the browser back.
  const whenHeld = () => turn.steps.rename(`wait_for_person · ${waiting}`);
  let wasTaken = false;
  for (;;) {
    try {
      return await browser.lend({ threadId, signal, whenHeld }, async (open, stop) => {
        turn.steps.rename();
        const isOutdated = wasTaken || (step.isForSeenPage && !browser.threads.isKnownTo(threadId));
        const isHeldUp = step.work && !step.endsDialog && open.active.dialog;
        const done = isOutdated || isHeldUp ? undefined : await step.deed?.(open.active);
        const said: string[] = [];
        if (!step.keepsHeld) await open.holding.drop(threadId);
        if (isOutdated) said.push(WAS_USED);
        else if (step.work && !isHeldUp) {
          said.push(...(await workWith(open, async () => step.work?.(open, stop))));
          await turn.pause(500);
          // Nobody waits for pages that never come to rest.
          const options = { timeout: LOADS_WITHIN, signal: stop };
          if (!open.active.dialog)
            await open.active.page.waitForLoadState('load', options).catch(() => {});
        }
        // A page that is about to be left for another cannot be read.
        const held = browserRight(turn.w, turn.botId) === 'act' ? IS_HELD : IS_REFUSED;
        const isHeld = open.holding.of(threadId).length > 0 && held;
        const answer = isHeld || (!wasTaken && step.answer);
        said.push(answer || (await tellPage(turn.w, open, stop, step.part ?? 1)));
        browser.threads.note(threadId, open.active);
        const { files, late } = await browser.downloads.takeFresh(SAVES_WITHIN);
        for (const { name } of files) said.push(`The user now has the file ${name}.`);
        for (const name of late) said.push(`The file ${name} is still on its way to the user.`);
        return { text: said.join('\n'), attachments: files.map(attachmentOf), done };
      });
    } catch (error) {
      if (!(error instanceof TakenOver)) throw inShort(error);
      wasTaken = true;
    }
  }
}

export const openInBrowser = (turn: Turn, url: string, isAgreed = false): Promise<StepResult> =>
  workInBrowser(turn, {
    endsDialog: true,
    deed: () => tellDeed(turn, 'agent_browser_open', url),
    async work(browser, signal) {
      await browser.active.dialog?.dismiss();
      if (isAgreed) browser.holding.free();
      else browser.holding.leave();
      await openPage(browser, browser.active, { url, signal, within: OPENS_WITHIN });
      browser.holding.read();
    },
  });

/** Shows the user the page, which goes on living there; a model that can see gets a picture. */
export const showPicture = (turn: Turn): Promise<StepResult> =>
  workInBrowser(turn, {
    answer: 'The user sees the page itself, as it is at each moment.',
    deed: ({ url }) => tellDeed(turn, 'agent_browser_screenshot', url),
    async work({ active }) {
      const picture = await takePicture(turn.w, turn.botId, active);
      turn.post({ kind: 'screen', text: '', attachments: [picture] });
    },
  });
