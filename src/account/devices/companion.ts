import { isReachableByOthers } from './pairingCodeLink';

export interface CompanionDevice {
  id: string;
  name: string;
  route?: string;
  lastSeenAt?: number;
  /** "local" limits the phone to the home network. */
  routes?: string;
}

/** The state of remote access to this computer, as the desktop app or the engine reports it. */
export interface CompanionState {
  routes?: {
    wifi?: { on?: boolean; origin?: string | null };
    tailscale?: { on?: boolean; computers?: boolean; name?: string | null };
  };
  tailnetName?: string | null;
  tailnetShare?: { on?: boolean; https?: boolean; origin?: string | null; problem?: string | null };
  tailscaleProblem?: string | null;
  /**
   * The engine's public address, if it has one. It works without Wi‑Fi access and without
   * Tailscale.
   */
  ownOrigin?: string | null;
  keepAwake?: boolean;
  devices?: CompanionDevice[];
  connectedDeviceIds?: string[];
  error?: string;
}

type StateResponse = CompanionState | Promise<CompanionState>;

export interface CompanionBridge {
  state(): StateResponse;
  pairing(): unknown;
  revoke(phoneId: string): StateResponse;
  keepAwake(on: boolean): StateResponse;
  setRoute?(route: 'wifi' | 'tailscale', on: boolean): StateResponse;
  setTailscale?(on: boolean): StateResponse;
  setTailscaleComputers?(on: boolean): StateResponse;
  refreshTailscale?(): StateResponse;
  routes?(phoneId: string, where: 'local' | 'any'): StateResponse;
}

/**
 * Returns the functions with which the desktop app controls remote access, or null if they are
 * missing or incomplete.
 */
export function companionBridge(page: object = window): CompanionBridge | null {
  try {
    const bridge = (page as { tolvaBridge?: { companion?: CompanionBridge } }).tolvaBridge;
    const companion = bridge?.companion;
    const requiredMethods = [
      companion?.state,
      companion?.pairing,
      companion?.revoke,
      companion?.keepAwake,
    ];
    const isComplete = requiredMethods.every((operation) => typeof operation === 'function');
    return isComplete && companion ? companion : null;
  } catch {
    return null;
  }
}

export const isCompanionRouteOn = (route?: { on?: boolean }): boolean => route?.on === true;

const TAILNET_HOST = /^(?:[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?\.)+ts\.net$/;

/** Returns the HTTPS address in the Tailscale network, or null if there is none. */
export function tailnetShareOrigin({ tailnetShare }: CompanionState): string | null {
  const { on, https, origin } = tailnetShare ?? {};
  if (on !== true || https !== true || !origin || !URL.canParse(origin)) return null;
  const { protocol, username, password, hostname, origin: parsed } = new URL(origin);
  const isPlain = protocol === 'https:' && !username && !password;
  return isPlain && TAILNET_HOST.test(hostname.toLowerCase()) ? parsed : null;
}

const buildPairingLink = (origin: string | null, code: string): string | null =>
  origin && code.trim() ? `${origin}/pair#code=${encodeURIComponent(code.trim())}` : null;

export const phonePairingLink = (state: CompanionState, code: string): string | null =>
  buildPairingLink(tailnetShareOrigin(state), code);

export const wifiPairingLink = (state: CompanionState, code: string): string | null =>
  buildPairingLink(state.routes?.wifi?.origin ?? null, code);

export const httpsPairingLink = ({ ownOrigin }: CompanionState, code: string): string | null =>
  buildPairingLink(ownOrigin && isReachableByOthers(ownOrigin) ? ownOrigin : null, code);

/** These texts are shown in Russian in both interface languages. */
const problemTexts: Record<string, string> = {
  'not-installed': 'Tailscale не установлен на этом компьютере.',
  'no-cli': 'Не найдена командная строка Tailscale.',
  'not-running': 'Tailscale не запущен.',
  'needs-permission': 'Tailscale ждёт разрешения в системе.',
  'needs-approval': 'Компьютер ждёт одобрения в консоли администратора Tailscale.',
  'signed-out': 'В Tailscale никто не вошёл.',
  magicdns: 'В сети Tailscale выключен MagicDNS.',
  'custom-name': 'У компьютера своё имя в Tailscale. Нажмите «Проверить снова».',
  'not-listening': 'Адрес в Tailscale пока не отвечает.',
};

export const isTailscaleProblem = (code = ''): boolean => Object.hasOwn(problemTexts, code);

export const tailscaleProblemText = (code: string | null | undefined): string | null =>
  code ? (problemTexts[code] ?? code) : null;

export const shownProblem = ({ tailscaleProblem, tailnetShare }: CompanionState): string | null =>
  tailscaleProblemText(tailscaleProblem ?? (tailnetShare?.on ? tailnetShare.problem : null));
