import { ApiError } from '../../base/http/apiError';
import { asFields } from '../../base/http/input';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { isComputerOwner } from '../../people/access';
import { requireBot } from '../../workspaces/bots/bots';
import { hasFeature, readConfigGroup } from '../../workspaces/settings/storedConfig';
import { hasOwnSurface } from '../../workspaces/threads/threads';
import { NO_BROWSER, parseProxy } from '../settings/browserConfig';
import type { EgressPolicy } from './blockedAddresses';
import { findChromium } from './findChromium.mjs';

const MINUTE = 60_000;
const DEFAULT_IDLE_MINUTES = 10;

/**
 * Throws with the reason if the bot has no browser. A bot without a workplace has a browser only
 * in threads with a workplace of their own; without `threadId`, any such thread counts.
 */
export function requireBrowser(w: Workspace, botId: string, threadId?: string): void {
  const { browser, computer } = requireBot(w, botId).settings;
  if (!hasFeature(w, 'browser')) {
    throw new ApiError(404, 'browser_off', 'The browser is switched off in the settings.');
  }
  const isOff = browser === false || w.callbacks.getBrowserAccess(w, botId) === null;
  if (isOff || (computer === 'off' && !hasOwnSurface(w, botId, threadId))) {
    throw new ApiError(404, 'browser_forbidden', 'This bot may not use the browser.');
  }
  if (findChromium() === null) throw new ApiError(404, 'no_browser', NO_BROWSER);
}

export function canUseBrowser(w: Workspace, botId: string, threadId?: string): boolean {
  try {
    requireBrowser(w, botId, threadId);
    return true;
  } catch {
    return false;
  }
}

/** What the owner of the computer allows their bots, somebody else's bot may not do. */
export function readEgressPolicy(w: Workspace, botId: string): EgressPolicy {
  const { egress: savedEgress } = readConfigGroup(w, 'browserEngine');
  const egress = isComputerOwner(w) ? asFields(savedEgress) : {};
  const canAllowNetwork = isComputerOwner(w) && !w.callbacks.isBorrowed(w, botId);
  return {
    settings: w.settings,
    mayReachNetwork: egress.localNetwork === true && canAllowNetwork,
    canAllowNetwork,
    proxy: parseProxy(egress.proxy),
    translate: (text) => translate(w, text),
  };
}

/** In milliseconds. Infinite if the browser never closes by itself. */
export function readIdleTimeout(w: Workspace): number {
  const { idleTimeoutMinutes: minutes = DEFAULT_IDLE_MINUTES } = readConfigGroup(
    w,
    'browserEngine',
  );
  return typeof minutes === 'number' && minutes > 0 ? minutes * MINUTE : Number.POSITIVE_INFINITY;
}
