import { asRecord, isNumber } from '../../engine/records/coerce';

export const IDLE_TIMEOUT_CHOICES = [5, 10, 15, 30, 60];
export const IDLE_TIMEOUT_NEVER = 0;
export const ENGINE_CHROME = 'chrome';
export const ENGINE_AGENT_BROWSER = 'agent-browser';

export interface BrowserSettings {
  builtInEnabled: boolean;
  state: 'off' | 'installing' | 'no-chrome' | 'ready' | 'not-installed' | 'unknown';
  /** The browser closes after this many minutes without use. 0 means never. */
  idleTimeoutMinutes: number;
  idleDefault: number;
  engine: typeof ENGINE_CHROME | typeof ENGINE_AGENT_BROWSER;
  /** Whether the engine allows a change to another browser engine. */
  engineEditable: boolean;
  proxyConfigured: boolean;
  proxySaved: boolean;
  proxyEditable: boolean;
  /**
   * Whether the bots' browser may open addresses in the local network. Null if the engine has no
   * such setting.
   */
  localNetwork: boolean | null;
  cloudHome: boolean;
}

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

function browserState(browser: Record<string, unknown>): BrowserSettings['state'] {
  if (browser.installing === true) return 'installing';
  const kind = trimmed(browser.kind);
  if (kind === 'engine') return browser.noChrome === true ? 'no-chrome' : 'ready';
  return kind === 'unavailable' || browser.installable === true ? 'not-installed' : 'unknown';
}

function idleMinutes(value: unknown, fallback: number): number {
  if (value === null) return IDLE_TIMEOUT_NEVER;
  return isNumber(value) && value >= 0 && value <= 60 ? Math.trunc(value) : fallback;
}

export function browserSettingsFromConfig(response: unknown): BrowserSettings {
  const config = asRecord(response);
  const browser = asRecord(config.browserEngine);
  const egress = asRecord(browser.egress);
  // Older and newer engines send these fields in different objects.
  const readProxyField = (name: string) => egress[name] ?? browser[name] ?? config[name];
  const builtInEnabled = asRecord(config.features).browser !== false;
  const cloudHome = config.cloudHome === true;
  const idleDefault = cloudHome ? 3 : 10;
  const proxyConfigured = readProxyField('proxyConfigured') === true;
  const proxyEditable = readProxyField('proxyEditable');
  const localNetwork = [browser.serverSites, egress.localNetwork].find(
    (value) => typeof value === 'boolean',
  );
  return {
    builtInEnabled,
    state: builtInEnabled ? browserState(browser) : 'off',
    idleTimeoutMinutes: idleMinutes(browser.idleTimeoutMinutes, idleDefault),
    idleDefault,
    engine: trimmed(browser.engine) === ENGINE_CHROME ? ENGINE_CHROME : ENGINE_AGENT_BROWSER,
    engineEditable: browser.engineEditable !== false,
    proxyConfigured,
    proxySaved: proxyConfigured || readProxyField('proxySaved') === true,
    proxyEditable: config.team ? proxyEditable === true : proxyEditable !== false,
    localNetwork: localNetwork ?? null,
    cloudHome,
  };
}

export type ProxyCheck =
  | { ok: true; value: string }
  | { ok: false; reason: 'empty' | 'scheme' | 'auth' | 'host' | 'port' };

const hostAndPort = /^(\[[\da-f:.]+\]|[a-z\d](?:[a-z\d.-]{0,251}[a-z\d])?):(\d{1,5})$/i;

export function validateSocksProxy(typed: string): ProxyCheck {
  const text = typed.trim();
  if (text === '') return { ok: false, reason: 'empty' };
  const [, address] = /^socks5:\/\/(.+)$/i.exec(text) ?? [];
  if (address === undefined) return { ok: false, reason: 'scheme' };
  const rest = address.replace(/\/+$/, '');
  if (rest.includes('@')) return { ok: false, reason: 'auth' };
  const [, host, port] = hostAndPort.exec(rest) ?? [];
  if (host === undefined) return { ok: false, reason: /:\d+$/.test(rest) ? 'host' : 'port' };
  const number = Number(port);
  if (number < 1 || number > 65_535) return { ok: false, reason: 'port' };
  return { ok: true, value: `socks5://${host}:${number}` };
}

export type RuntimeHint =
  { key: 'start'; runtime: string } | { key: 'install' | 'other'; runtime: null };

/**
 * Derives from the engine's error what the user has to do before local desktops can run, such as
 * starting Docker.
 */
export function containerRuntimeHint(problem: string | null): RuntimeHint {
  const [, runtime] = /^start ([a-z][\w .-]{0,30}) first\.?$/i.exec(problem ?? '') ?? [];
  if (runtime) return { key: 'start', runtime };
  const isMissing = /install a supported container runtime/i.test(problem ?? '');
  return { key: isMissing ? 'install' : 'other', runtime: null };
}
