import {
  asRecord,
  asTrue,
  collect,
  isRecord,
  numberOrNull,
  oneOf,
} from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';

const types = ['cloud_browser', 'cloud_computer', 'byo_vps', 'personal_bridge'] as const;
export const computerStatuses = [
  'online',
  'sleeping',
  'booting',
  'paused',
  'takeover',
  'offline',
  'quarantined',
  'error',
] as const;
const screenModes = ['BOT_ACTIVE', 'HUMAN_TAKEOVER', 'PAUSED', 'HANDOVER_REQUESTED'] as const;
const bindingModes = [
  'chat_only',
  'cloud_browser',
  'cloud_computer',
  'personal_bridge',
  'auto',
] as const;

export type ComputerType = (typeof types)[number];
export type ComputerStatus = (typeof computerStatuses)[number];
export type BindingMode = (typeof bindingModes)[number];
export type AccessLevel = 'ask' | 'full_access';

export interface ComputerRecord {
  computerId: string;
  type: ComputerType;
  /** Empty when it has no name that may be shown. */
  label: string;
  status: ComputerStatus;
  accessLevel: AccessLevel;
  liveScreen: boolean;
  humanTakeover: boolean;
  /** Tolva has set it up, with a browser, nightly copies and a way out through the home network.
   * A server that is only reached by SSH has none of these. */
  managed: boolean;
  screenMode: (typeof screenModes)[number];
  privacyMaskActive: boolean;
  /** Only echoed back. */
  generation: number | null;
  idleSleepAfterSec: number | null;
}

export interface ComputerBinding {
  mode: BindingMode;
  computerId: string | null;
  accessLevel: AccessLevel;
}

export interface ComputerList {
  computers: ComputerRecord[];
  activeBinding: ComputerBinding | null;
  /** What the engine can give besides servers that are reached by SSH. */
  offers: ComputerType[];
}

/** Works on a machine of the user's own. */
export const isOwnHardware = ({ type }: Pick<ComputerRecord, 'type'>): boolean =>
  type === 'byo_vps' || type === 'personal_bridge';

/** A text that fits, trimmed. A longer one is not cut but refused. */
export function clampText(value: unknown, most = 120): string | null {
  if (typeof value !== 'string' || value.length > most) return null;
  return value.trim() || null;
}

/** The rule for the ids of computers and of what belongs to them. One of dots alone would lead out
 * of the address that it stands in. */
export const isSafeId = (value: unknown): value is string =>
  typeof value === 'string' && /^(?!\.\.?$)[\w.:-]{1,96}$/.test(value);

/** Words of the machinery, addresses and numbers say nothing to people. */
const innerSigns = [
  /:\/\/|\d+\.\d+\.\d+\.\d+/,
  /\b(nip|sslip)\.io\b/i,
  /(?<![A-Za-z\d])(KVM|Incus|Xvfb|RFB|noVNC|WSS|SSE|MCP|TCC|C9|tenantId)(?![A-Za-z\d])/,
  /(?<![a-z\d])(slot|generation)(?![a-z\d])/i,
];

function readLabel(value: unknown): string {
  const label = clampText(value, 80);
  return label && !innerSigns.some((sign) => sign.test(label)) ? label : '';
}

const modeOf: Partial<Record<ComputerStatus, ComputerRecord['screenMode']>> = {
  takeover: 'HUMAN_TAKEOVER',
  paused: 'PAUSED',
};

const readAccess = (value: unknown): AccessLevel =>
  value === 'full_access' ? 'full_access' : 'ask';

function normalizeComputer(value: unknown): ComputerRecord | null {
  const raw = asRecord(value);
  const type = oneOf(raw.type, types);
  const computerId = clampText(raw.computerId, 96);
  if (!type || !isSafeId(computerId)) return null;
  const status = oneOf(raw.status, computerStatuses) ?? 'error';
  const { liveScreen, humanTakeover, managed } = asRecord(raw.capabilities);
  const { mode, privacyMaskActive } = asRecord(raw.screen);
  return {
    computerId,
    type,
    label: readLabel(raw.label),
    status,
    accessLevel: readAccess(raw.accessLevel),
    liveScreen: liveScreen !== false,
    humanTakeover: humanTakeover !== false,
    managed: managed !== false,
    screenMode: oneOf(mode, screenModes) ?? modeOf[status] ?? 'BOT_ACTIVE',
    privacyMaskActive: asTrue(privacyMaskActive),
    generation: numberOrNull(raw.generation),
    idleSleepAfterSec: numberOrNull(asRecord(raw.resources).idleSleepAfterSec),
  };
}

function readBinding(value: unknown): ComputerBinding | null {
  const { mode, computerId, accessLevel } = asRecord(value);
  const known = oneOf(mode, bindingModes);
  if (!known) return null;
  return {
    mode: known,
    computerId: clampText(computerId, 96),
    accessLevel: readAccess(accessLevel),
  };
}

export function parseComputerList(answer: unknown): ComputerList {
  const body = asRecord(answer);
  const list = [answer, body.computers, body.items].find(Array.isArray);
  return {
    computers: collect(list, normalizeComputer),
    activeBinding: isRecord(answer) ? readBinding(body.activeBinding) : null,
    // Engines that do not say so have a cloud behind them.
    offers: Array.isArray(body.offers)
      ? collect(body.offers, (type) => oneOf(type, types))
      : [...types],
  };
}

export const computerTypeName = (type: ComputerType): string =>
  ({
    cloud_browser: translate('Встроенный браузер'),
    cloud_computer: translate('Облачный компьютер'),
    byo_vps: translate('Мой сервер'),
    personal_bridge: translate('Этот компьютер'),
  })[type];

/** With what a label may begin that says its type once more. */
const typeWords: Record<ComputerType, string[]> = {
  cloud_computer: ['tolva cloud computer', 'облачный компьютер', 'cloud computer'],
  cloud_browser: ['встроенный браузер', 'built-in browser', 'cloud browser'],
  byo_vps: ['мой сервер', 'own server', 'my server'],
  personal_bridge: ['этот компьютер', 'this computer'],
};

export function strippedComputerLabel({ type, label }: ComputerRecord): string {
  let rest = label.trim();
  for (let round = 0; round < 2; round++) {
    const lower = rest.toLowerCase();
    const word = typeWords[type].find(
      (one) => lower === one || lower.startsWith(`${one} · `) || lower.startsWith(`${one} - `),
    );
    if (!word) break;
    rest = rest.slice(word.length).replace(/^\s*[·-]?\s*/, '');
  }
  return rest;
}

export function computerRowTitle(computer: ComputerRecord): string {
  const name = computerTypeName(computer.type);
  const label = strippedComputerLabel(computer);
  return label ? `${name} · ${label}` : name;
}

export type { ComputerAuditRow } from './auditRows';
