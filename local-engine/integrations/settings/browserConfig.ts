import { BadInput } from '../../base/http/apiError';
import { asFields } from '../../base/http/input';
import { isIdleTimeout } from '../../workspaces/settings/storedConfig';
import { findChromium } from '../browser/findChromium.mjs';

type Group = Record<string, unknown>;

const socksProxy = /^socks5:\/\/(\[[\da-f:.]+\]|[a-z\d](?:[a-z\d.-]{0,251}[a-z\d])?):(\d{1,5})$/i;

/**
 * Returns the host and port of a SOCKS5 proxy. Returns null for all other addresses, also for a
 * proxy with a login.
 */
export function parseProxy(address: unknown): { host: string; port: number } | null {
  const [, host = '', digits] = socksProxy.exec(String(address ?? '')) ?? [];
  const port = Number(digits);
  return port >= 1 && port <= 65535 ? { host: host.replace(/^\[|\]$/g, ''), port } : null;
}

export const NO_BROWSER =
  'No Chrome or Chromium was found on this computer. Install Google Chrome, and the browser is ready at once.';

/**
 * Describes the settings of the bots' browser. The address of the proxy is not sent to the
 * client.
 */
export function describeBrowserConfig(group: Group): Group {
  const { proxy, localNetwork = false } = asFields(group.egress);
  const hasProxy = Boolean(proxy);
  const { engine = 'agent-browser', idleTimeoutMinutes } = group;
  return {
    kind: 'engine',
    engine,
    idleTimeoutMinutes,
    ...(findChromium() === null && { noChrome: true, problem: NO_BROWSER }),
    egress: { localNetwork, proxyConfigured: hasProxy, proxySaved: hasProxy, proxyEditable: true },
  };
}

const validators: Record<string, [isRight: (value: unknown) => boolean, problem: string]> = {
  idleTimeoutMinutes: [isIdleTimeout, 'must be minutes up to 60, or null for never'],
  engine: [(value) => value === 'chrome' || value === 'agent-browser', 'must name an engine'],
  'egress.localNetwork': [(value) => typeof value === 'boolean', 'must be true or false'],
  'egress.proxy': [
    (value) => value === '' || parseProxy(value) !== null,
    'must read socks5://host:port, without a login',
  ],
};

/** Validates the changed settings and merges them into the stored ones. */
export function mergeBrowserConfig(group: Group, change: Group): Group {
  const { egress: _, ...fields } = change;
  const egress = asFields(change.egress);
  const sent = Object.entries(egress).map(([name, value]) => [`egress.${name}`, value] as const);
  for (const [name, value] of [...Object.entries(fields), ...sent]) {
    const [isRight, problem] = validators[name] ?? [() => false, 'is not a browser setting'];
    if (!isRight(value)) throw new BadInput(`browserEngine.${name}`, problem);
  }
  return { ...group, ...fields, egress: { ...asFields(group.egress), ...egress } };
}
