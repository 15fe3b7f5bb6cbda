/*
 * Asks for the configuration, the computer rows and the host overview at once, and combines them
 * into one status in the store. Each request may fail by itself: the status then holds an error
 * text for the configuration or the rows, while a failed overview only means that no host details
 * are merged. Numbered requests keep a slow, older answer from replacing a newer one.
 */
import {
  fetchComputersOverview,
  mergeHostInfo,
  setHostInfo,
} from '../../../engine/computersOverview';
import { getComputerRows } from '../../../engine/endpoints/bots';
import { getConfig } from '../../../engine/endpoints/config';
import { engineErrorText } from '../../../engine/errorTexts';
import type { EngineConfig } from '../../../engine/records/providerTypes';
import type { ComputerRow } from '../../../engine/records/types';
import type { InnerContext } from '../context';
import type { SurfaceStatus } from '../types';

const getErrorText = (result: PromiseSettledResult<unknown>) =>
  result.status === 'rejected' ? engineErrorText(result.reason) : null;

export function buildSurfaceStatus(
  config: PromiseSettledResult<EngineConfig>,
  computers: PromiseSettledResult<{ rows: ComputerRow[] }>,
  now: number,
): SurfaceStatus {
  // Without a configuration the browser counts as not ready. With one, a missing browser feature
  // flag counts as on and only an explicit false turns it off.
  const known = config.status === 'fulfilled' ? config.value : null;
  const browser = known?.browserEngine;
  return {
    browserReady:
      known !== null &&
      known.features?.browser !== false &&
      browser?.kind === 'engine' &&
      !browser.noChrome,
    ...(browser?.version && { browserVersion: browser.version }),
    computers: computers.status === 'fulfilled' ? computers.value.rows : [],
    checkedAt: now,
    config: known,
    configError: getErrorText(config),
    computersError: getErrorText(computers),
  };
}

export function createSurfaceStatusAction(context: InnerContext) {
  const { api, environment } = context;
  let lastRequest = 0;
  let lastApplied = 0;
  const readOverview = environment.readComputersOverview ?? (() => fetchComputersOverview());
  return {
    async refreshSurfaceStatus(): Promise<boolean> {
      // Taken before the requests, so the status goes to the core that was current when the
      // refresh began.
      const sessionCore = context.getSessionCore();
      const number = ++lastRequest;
      const [config, computers, overview] = await Promise.allSettled([
        getConfig(api),
        getComputerRows(api),
        readOverview(),
      ]);
      // The overview does not count towards the result. An outdated request also returns this
      // value, although its status is dropped.
      const isLoaded = config.status === 'fulfilled' && computers.status === 'fulfilled';
      // A newer response has already been applied.
      if (number < lastApplied) return isLoaded;
      // If request 2 finishes before request 1, this holds 2 and request 1 is dropped because 1 is
      // less than 2. In the usual order both are applied.
      lastApplied = number;
      if (config.status === 'fulfilled') {
        const host = overview.status === 'fulfilled' ? overview.value.host : {};
        // The merged value replaces the one in the settled result, so the status built below also
        // contains the host details.
        config.value = mergeHostInfo(config.value, host);
        setHostInfo(config.value);
      }
      sessionCore.set({ surfaceStatus: buildSurfaceStatus(config, computers, context.now()) });
      return isLoaded;
    },
  };
}
