import { type WorkMode, workModes } from '../../engine/computers/workModes';
import {
  asRecord,
  asTrue,
  collect,
  isRecord,
  numberOrNull,
  oneOf,
} from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';

const computerTypes = ['cloud_browser', 'cloud_computer', 'byo_vps', 'personal_bridge'] as const;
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

export type ComputerType = (typeof computerTypes)[number];
export type ComputerStatus = (typeof computerStatuses)[number];
export type AccessLevel = 'ask' | 'full_access';

export interface ComputerRecord {
  computerId: string;
  type: ComputerType;
  /** Empty if the computer has no readable name. */
  label: string;
  status: ComputerStatus;
  accessLevel: AccessLevel;
  liveScreen: boolean;
  humanTakeover: boolean;
  /**
   * Whether Tolva has set up the computer, with a browser, nightly snapshots and the home network
   * exit. A server that is only reached by SSH has none of these.
   */
  managed: boolean;
  screenMode: (typeof screenModes)[number];
  privacyMaskActive: boolean;
  /**
   * The engine's version number of this record. Requests that change the computer send it back,
   * so that the engine can detect outdated ones.
   */
  generation: number | null;
  idleSleepAfterSec: number | null;
}

export interface ComputerBinding {
  mode: WorkMode;
  computerId: string | null;
  accessLevel: AccessLevel;
}

export interface ComputerList {
  computers: ComputerRecord[];
  activeBinding: ComputerBinding | null;
  /** The types of computers that the engine offers besides SSH servers. */
  offers: ComputerType[];
}

/** Whether the computer belongs to the user. */
export const isOwnHardware = ({ type }: Pick<ComputerRecord, 'type'>): boolean =>
  type === 'byo_vps' || type === 'personal_bridge';

/** Returns the trimmed text, or null if it is too long or empty. */
export function clampText(value: unknown, maxLength = 120): string | null {
  if (typeof value !== 'string' || value.length > maxLength) return null;
  return value.trim() || null;
}

/**
 * Whether the value can be used as an id in a URL path. "." and ".." are rejected, because they
 * would lead to another path.
 */
export const isSafeId = (value: unknown): value is string =>
  typeof value === 'string' && /^(?!\.\.?$)[\w.:-]{1,96}$/.test(value);

/** Public DNS services that give every IP address a host name. */
export const wildcardDnsPattern = /\b(nip|sslip)\.io\b/i;

/** Labels with technical terms, addresses or numbers are not shown to users. */
const technicalPatterns = [
  /:\/\/|\d+\.\d+\.\d+\.\d+/,
  wildcardDnsPattern,
  /(?<![A-Za-z\d])(KVM|Incus|Xvfb|RFB|noVNC|WSS|SSE|MCP|TCC|C9|tenantId)(?![A-Za-z\d])/,
  /(?<![a-z\d])(slot|generation)(?![a-z\d])/i,
];

function parseLabel(value: unknown): string {
  const label = clampText(value, 80);
  return label && !technicalPatterns.some((sign) => sign.test(label)) ? label : '';
}

const screenModeOfStatus: Partial<Record<ComputerStatus, ComputerRecord['screenMode']>> = {
  takeover: 'HUMAN_TAKEOVER',
  paused: 'PAUSED',
};

const parseAccessLevel = (value: unknown): AccessLevel =>
  value === 'full_access' ? 'full_access' : 'ask';

function normalizeComputer(value: unknown): ComputerRecord | null {
  const raw = asRecord(value);
  const type = oneOf(raw.type, computerTypes);
  const computerId = clampText(raw.computerId, 96);
  if (!type || !isSafeId(computerId)) return null;
  const status = oneOf(raw.status, computerStatuses) ?? 'error';
  const { liveScreen, humanTakeover, managed } = asRecord(raw.capabilities);
  const { mode, privacyMaskActive } = asRecord(raw.screen);
  return {
    computerId,
    type,
    label: parseLabel(raw.label),
    status,
    accessLevel: parseAccessLevel(raw.accessLevel),
    liveScreen: liveScreen !== false,
    humanTakeover: humanTakeover !== false,
    managed: managed !== false,
    screenMode: oneOf(mode, screenModes) ?? screenModeOfStatus[status] ?? 'BOT_ACTIVE',
    privacyMaskActive: asTrue(privacyMaskActive),
    generation: numberOrNull(raw.generation),
    idleSleepAfterSec: numberOrNull(asRecord(raw.resources).idleSleepAfterSec),
  };
}

function parseBinding(value: unknown): ComputerBinding | null {
  const { mode, computerId, accessLevel } = asRecord(value);
  const bindingMode = oneOf(mode, workModes);
  if (!bindingMode) return null;
  return {
    mode: bindingMode,
    computerId: clampText(computerId, 96),
    accessLevel: parseAccessLevel(accessLevel),
  };
}

export function parseComputerList(response: unknown): ComputerList {
  const body = asRecord(response);
  const list = [response, body.computers, body.items].find(Array.isArray);
  return {
    computers: collect(list, normalizeComputer),
    activeBinding: isRecord(response) ? parseBinding(body.activeBinding) : null,
    // Older engines do not report what they offer. They support all types.
    offers: Array.isArray(body.offers)
      ? collect(body.offers, (type) => oneOf(type, computerTypes))
      : [...computerTypes],
  };
}

export const computerTypeName = (type: ComputerType): string =>
  ({
    cloud_browser: translate('Встроенный браузер'),
    cloud_computer: translate('Облачный компьютер'),
    byo_vps: translate('Мой сервер'),
    personal_bridge: translate('Этот компьютер'),
  })[type];

/** Prefixes of a label that only repeat the computer type. */
const typePrefixes: Record<ComputerType, string[]> = {
  cloud_computer: ['tolva cloud computer', 'облачный компьютер', 'cloud computer'],
  cloud_browser: ['встроенный браузер', 'built-in browser', 'cloud browser'],
  byo_vps: ['мой сервер', 'own server', 'my server'],
  personal_bridge: ['этот компьютер', 'this computer'],
};

export function strippedComputerLabel({ type, label }: ComputerRecord): string {
  let rest = label.trim();
  for (let round = 0; round < 2; round++) {
    const lower = rest.toLowerCase();
    const prefix = typePrefixes[type].find(
      (one) => lower === one || lower.startsWith(`${one} · `) || lower.startsWith(`${one} - `),
    );
    if (!prefix) break;
    rest = rest.slice(prefix.length).replace(/^\s*[·-]?\s*/, '');
  }
  return rest;
}

export function computerRowTitle(computer: ComputerRecord): string {
  const name = computerTypeName(computer.type);
  const label = strippedComputerLabel(computer);
  return label ? `${name} · ${label}` : name;
}

export type { ComputerAuditRow } from './auditLog';
