import { asFields } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { findBot } from '../../homes/bots/bots';
import { hasFeature, readGroup } from '../../homes/settings/storedConfig';
import { hasOwnPlace } from '../../homes/threads/threads';
import { ownsComputer } from '../../people/access';
import { NO_BROWSER, parseProxy } from '../settings/browserConfig';
import { findChromium } from './installed.mjs';
import type { Way } from './reach';

const MINUTE = 60_000;
const USUAL_IDLE_MINUTES = 10;

/** Refuses with the reason why a bot has no browser, if it has none. One that only talks has it in
 * the threads that were given a place of their own; without a thread, any of them counts. */
export function needBrowser(w: Workspace, botId: string, threadId?: string): void {
  const { browser, computer } = findBot(w, botId).settings;
  if (!hasFeature(w, 'browser')) {
    throw new Refusal(404, 'browser_off', 'The browser is switched off in the settings.');
  }
  const isOff = browser === false || w.upstairs.browserRight(w, botId) === null;
  if (isOff || (computer === 'off' && !hasOwnPlace(w, botId, threadId))) {
    throw new Refusal(404, 'browser_forbidden', 'This bot may not use the browser.');
  }
  if (findChromium() === null) throw new Refusal(404, 'no_browser', NO_BROWSER);
}

export function mayBrowse(w: Workspace, botId: string, threadId?: string): boolean {
  try {
    needBrowser(w, botId, threadId);
    return true;
  } catch {
    return false;
  }
}

/** Where the pages of the browser may go, as the settings say at this moment. */
export function wayOf(w: Workspace): Way {
  const { egress: set } = readGroup(w, 'browserEngine');
  const egress = ownsComputer(w) ? asFields(set) : {};
  return {
    settings: w.settings,
    mayReachNetwork: egress.localNetwork === true,
    proxy: parseProxy(egress.proxy),
    say: (text) => phrase(w, text),
  };
}

/** After how many milliseconds without use the browser is closed. */
export function idleTimeOf(w: Workspace): number {
  const { idleTimeoutMinutes: minutes = USUAL_IDLE_MINUTES } = readGroup(w, 'browserEngine');
  return typeof minutes === 'number' && minutes > 0 ? minutes * MINUTE : Number.POSITIVE_INFINITY;
}
