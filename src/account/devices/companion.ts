import { isForOthers } from './offeredLink';

export interface CompanionDevice {
  id: string;
  name: string;
  route?: string;
  lastSeenAt?: number;
  /** "local" lets it in only at home. */
  routes?: string;
}

/** What is open to other devices, as whoever carries out the switches tells it. */
export interface CompanionState {
  routes?: {
    wifi?: { on?: boolean; origin?: string | null };
    tailscale?: { on?: boolean; computers?: boolean; name?: string | null };
  };
  tailnetName?: string | null;
  tailnetShare?: { on?: boolean; https?: boolean; origin?: string | null; problem?: string | null };
  tailscaleProblem?: string | null;
  /** The address that this Tolva has of its own, without any of these ways. */
  ownOrigin?: string | null;
  keepAwake?: boolean;
  devices?: CompanionDevice[];
  connectedDeviceIds?: string[];
  error?: string;
}

type Answer = CompanionState | Promise<CompanionState>;

export interface CompanionBridge {
  state(): Answer;
  pairing(): unknown;
  revoke(phoneId: string): Answer;
  keepAwake(on: boolean): Answer;
  setRoute?(route: 'wifi' | 'tailscale', on: boolean): Answer;
  setTailscale?(on: boolean): Answer;
  setTailscaleComputers?(on: boolean): Answer;
  refreshTailscale?(): Answer;
  routes?(phoneId: string, where: 'local' | 'any'): Answer;
}

/** The one that a desktop app puts into the page; one that cannot be read is not there. */
export function companionBridge(page: object = window): CompanionBridge | null {
  try {
    const bridge = (page as { tolvaBridge?: { companion?: CompanionBridge } }).tolvaBridge;
    const companion = bridge?.companion;
    const needed = [companion?.state, companion?.pairing, companion?.revoke, companion?.keepAwake];
    const isWhole = needed.every((operation) => typeof operation === 'function');
    return isWhole && companion ? companion : null;
  } catch {
    return null;
  }
}

export const isCompanionRouteOn = (route?: { on?: boolean }): boolean => route?.on === true;

const TAILNET_HOST = /^(?:[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?\.)+ts\.net$/;

/** The address by which a phone on the tailnet gets a page that it can trust. */
export function tailnetShareOrigin({ tailnetShare }: CompanionState): string | null {
  const { on, https, origin } = tailnetShare ?? {};
  if (on !== true || https !== true || !origin || !URL.canParse(origin)) return null;
  const { protocol, username, password, hostname, origin: parsed } = new URL(origin);
  const isPlain = protocol === 'https:' && !username && !password;
  return isPlain && TAILNET_HOST.test(hostname.toLowerCase()) ? parsed : null;
}

const linkTo = (origin: string | null, code: string): string | null =>
  origin && code.trim() ? `${origin}/pair#code=${encodeURIComponent(code.trim())}` : null;

export const phonePairingLink = (state: CompanionState, code: string): string | null =>
  linkTo(tailnetShareOrigin(state), code);

export const homePairingLink = (state: CompanionState, code: string): string | null =>
  linkTo(state.routes?.wifi?.origin ?? null, code);

export const ownPairingLink = ({ ownOrigin }: CompanionState, code: string): string | null =>
  linkTo(ownOrigin && isForOthers(ownOrigin) ? ownOrigin : null, code);

/** Every language shows them as they stand here. */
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
