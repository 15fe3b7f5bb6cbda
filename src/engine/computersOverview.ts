/*
 * Turns loosely typed engine responses into one overview of the available computers, and builds
 * browser labels from what is known about the host. `fetchComputersOverview` tries one combined
 * request first and otherwise fills the same structure from separate requests, listing the blocks
 * that failed. Both ways share the same summary functions, which report 'unknown' when a block
 * says nothing. Host information takes its own path: `mergeHostInfo` adds it to a configuration,
 * `setHostInfo` keeps it in module state, and `browserLabelForHost` reads that state by default.
 * Until it is set, the label stays neutral about the cloud.
 */
import { translate } from '../i18n/translate';
import { cleanErrorText } from './callApi';
import { isCloudHost, onCloudHost } from './client/addresses';
import { fetchEngineJson } from './client/engineFetch';
import { asList, asRecord, hasFields, type RawRecord } from './records/coerce';
import type { HostInfo } from './records/providerTypes';

/** What the engine reports about the computer that it runs on. */
export interface HostProbe extends HostInfo {
  /**
   * `mergeHostInfo` does not copy this field into the configuration.
   */
  browserState?: string;
}

export interface ComputerGroupSummary {
  state: 'unknown' | 'not-configured' | 'problem' | 'ready' | 'available';
  /**
   * Also 0 for 'unknown' and 'not-configured', so 0 alone does not mean that the engine reported
   * an empty list.
   */
  count: number;
  problem: string | null;
}

export interface LocalVmSummary {
  state: 'unknown' | 'problem' | 'running' | 'stopped' | 'ready';
  problem: string | null;
  runtime: string | null;
}

export interface ComputersOverview {
  /**
   * 'none' means that access was denied or that all three separate requests failed.
   */
  source: 'aggregate' | 'routes' | 'none';
  host: HostProbe;
  boxes: ComputerGroupSummary;
  vps: ComputerGroupSummary;
  localVm: LocalVmSummary;
  errors: ('unauthorized' | 'localVm' | 'boxes' | 'vps')[];
}

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

/**
 * Accepts several layouts, with fields at the top level or inside `host` and `browser`. Fields
 * without a usable value are left out, not set to undefined, so an empty response gives an empty
 * object.
 */
export function parseHostInfo(response: unknown): HostProbe {
  const body = asRecord(response);
  const host = asRecord(body.host);
  const browser = asRecord(body.browser);
  // The first boolean wins, in the order body, host, browser. Checking the type and not the truth
  // preserves a reported false.
  const isCloud = [body, host, browser]
    .map((block) => block.isCloudHost)
    .find((flag) => typeof flag === 'boolean');
  const browserLabel = cleanErrorText(browser.label ?? host.browserLabel, 60);
  const browserState = trimmed(browser.state);
  // The first block that exists is used as a whole. If `thisComputer` lacks a title, the one in
  // `host.local` is not consulted.
  const computer = asRecord(body.thisComputer ?? body.local ?? host.local);
  const actionTitle = cleanErrorText(computer.actionTitle, 120);
  const actionDetail = cleanErrorText(computer.actionDetail, 240);
  const local = {
    ...(typeof computer.connected === 'boolean' && { connected: computer.connected }),
    ...(actionTitle && { actionTitle }),
    ...(actionDetail && { actionDetail }),
  };
  return {
    ...(isCloud !== undefined && { isCloudHost: isCloud }),
    ...(browserLabel && { browserLabel }),
    ...(browserState && { browserState }),
    ...(hasFields(local) && { local }),
  };
}

/** Returns the status of a group of computers: the cloud desktops, or the user's own servers. */
export function computerGroupStatus(block: unknown): ComputerGroupSummary {
  if (!hasFields(block)) return { state: 'unknown', count: 0, problem: null };
  // Comes before the instances are read, so an unconfigured group reports neither a count nor a
  // problem.
  if (block.configured === false) return { state: 'not-configured', count: 0, problem: null };
  const instances = asList(block.instances);
  const summary = { count: instances.length, problem: cleanErrorText(block.problem) || null };
  // Decided before the instances are examined, so a running one cannot make an unavailable group
  // 'ready'. A problem text alone does not change the state; it is only passed along.
  if (block.available === false) return { state: 'problem', ...summary };
  const isRunning = instances.some((instance) =>
    ['running', 'ready', 'active'].includes(trimmed(asRecord(instance).state)),
  );
  // One running instance is enough for 'ready'. A configured group with an empty list is still
  // 'available'.
  return { state: isRunning ? 'ready' : 'available', ...summary };
}

function localVmState(block: RawRecord, problem: string): LocalVmSummary['state'] {
  // Problems go first, so `container: 'running'` with `daemonUp: false` gives 'problem'. Only an
  // explicit false counts; a missing field is no sign of trouble.
  if (problem || block.available === false || block.daemonUp === false) return 'problem';
  if (block.container === 'running' || block.ready === true) return 'running';
  if (block.container === 'stopped') return 'stopped';
  return block.available === true ? 'ready' : 'unknown';
}

export function localVmStatus(value: unknown): LocalVmSummary {
  const block = asRecord(value);
  const problem = cleanErrorText(block.problem);
  return {
    state: localVmState(block, problem),
    problem: problem || null,
    runtime: trimmed(block.runtime) || null,
  };
}

/**
 * An empty object gives an overview in which each group is 'unknown'. `fetchComputersOverview`
 * uses this as the base when access is denied.
 */
export function aggregateComputers(response: unknown): ComputersOverview {
  const body = asRecord(response);
  return {
    source: 'aggregate',
    host: parseHostInfo(body),
    boxes: computerGroupStatus(body.boxes),
    vps: computerGroupStatus(body.vps),
    localVm: localVmStatus(body.localVm),
    errors: [],
  };
}

/**
 * Requests the local computer, the cloud desktops and the servers one by one, for engines that
 * cannot return them in one response.
 */
async function fetchGroupsSeparately(): Promise<ComputersOverview> {
  const read = async (path: string) => {
    const response = await fetchEngineJson(path);
    return response.ok ? response : null;
  };
  const isCloud = onCloudHost();
  // The requests run in parallel. On the cloud host `localVm` is null without a request, so the
  // check below also needs `isCloud` to tell a skipped request from a failed one.
  const [localVm, boxes, vps] = await Promise.all([
    isCloud ? null : read('/api/local-computer'),
    read('/api/computers/boxes'),
    read('/api/computers/vps'),
  ]);
  const errors: ComputersOverview['errors'] = [];
  if (!localVm && !isCloud) errors.push('localVm');
  if (!boxes) errors.push('boxes');
  if (!vps) errors.push('vps');
  // On the cloud host at most two errors can occur, so the source stays 'routes' there even if
  // both requests fail.
  return {
    source: errors.length === 3 ? 'none' : 'routes',
    host: {},
    boxes: computerGroupStatus(boxes?.body),
    vps: computerGroupStatus(vps?.body),
    localVm: localVmStatus(localVm?.body),
    errors,
  };
}

/** Returns the status of all computers. Never rejects: `errors` lists what could not be loaded. */
export async function fetchComputersOverview(): Promise<ComputersOverview> {
  const { ok, status, body } = await fetchEngineJson('/api/computers');
  if (status === 401 || status === 403) {
    return { ...aggregateComputers({}), source: 'none', errors: ['unauthorized'] };
  }
  // A successful response without fields is treated like a failed one and leads to the separate
  // requests.
  return ok && hasFields(body) ? aggregateComputers(body) : fetchGroupsSeparately();
}

/**
 * Adds the host information to the configuration. If the engine does not report whether its host
 * is in the cloud, the page's address decides.
 */
export function mergeHostInfo<Config extends { host579d?: HostInfo }>(
  config: Config,
  probe: HostInfo,
  guess = isCloudHost(),
): Config {
  // Fields from the probe replace those of the same name, and the others remain. Either side may
  // be absent, because spreading undefined adds nothing.
  const local = { ...config.host579d?.local, ...probe.local };
  const merged: HostInfo & { inferred580?: true } = {
    ...config.host579d,
    ...(typeof probe.isCloudHost === 'boolean' && { isCloudHost: probe.isCloudHost }),
    ...(probe.browserLabel && { browserLabel: probe.browserLabel }),
    ...(hasFields(local) && { local }),
  };
  // The guess applies only if neither the configuration nor the probe has a boolean. A caller that
  // passes null turns guessing off, while undefined selects the default. The mark lets readers
  // tell a guess from a report.
  if (typeof merged.isCloudHost !== 'boolean' && guess !== null) {
    merged.isCloudHost = guess;
    merged.inferred580 = true;
  }
  // Without host information the same object is returned, so callers can detect by identity that
  // nothing changed.
  return hasFields(merged) ? { ...config, host579d: merged } : config;
}

/**
 * Undefined until `setHostInfo` runs, and again after a configuration without `host579d`.
 */
let hostInfo: HostInfo | undefined;

/**
 * Stores what the engine reports about its computer, because the functions below build labels
 * from it.
 */
export function setHostInfo(config: { host579d?: HostInfo }): void {
  hostInfo = config.host579d;
}

export const getHostInfo = () => hostInfo;

export function builtInBrowserLabel(): string {
  const { userAgent, platform, userAgentData } = window.navigator as Navigator & {
    userAgentData?: { platform?: string };
  };
  // Where `userAgentData` is missing, the text contains "undefined", which matches none of the
  // searches below.
  const system = `${userAgentData?.platform} ${platform} ${userAgent}`.toLowerCase();
  // iPhones and iPads also mention "Mac OS X" in their user agent, so they are excluded and get
  // the general label.
  if (system.includes('mac') && !/iphone|ipad/.test(system)) {
    return translate('Встроенный браузер (Mac)');
  }
  if (system.includes('win')) return translate('Встроенный браузер (Windows)');
  return translate('Встроенный браузер');
}

export interface BrowserLabel {
  /** Whether the engine runs in the cloud. Null if that is unknown. */
  cloud: boolean | null;
  label: string;
  description: string;
}

/** Returns the name of the bots' browser on this host. */
export function browserLabelForHost(host = hostInfo): BrowserLabel {
  // `??` keeps false, so a host outside the cloud stays distinct from an unknown one. The default
  // argument is read at each call and therefore follows the latest `setHostInfo`.
  const cloud = host?.isCloudHost ?? null;
  if (cloud === null) {
    return {
      cloud,
      label: translate('Браузер'),
      description: translate('Браузер Tolva для сайтов и поиска'),
    };
  }
  return cloud
    ? {
        cloud,
        label: translate('Облачный браузер'),
        description: translate('Изолированный облачный Chrome для сайтов и поиска'),
      }
    : {
        cloud,
        label: builtInBrowserLabel(),
        description: translate('Встроенный браузер Tolva на этом компьютере для сайтов и поиска'),
      };
}
