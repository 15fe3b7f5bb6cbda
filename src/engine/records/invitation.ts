import { type CatalogText, normalizeCatalogTexts } from './catalogText';
import { asList, asRecord, asSentText, asTrue, isRecord, type RawRecord } from './coerce';
import { type LimitRecord, normalizeLimit } from './limit';
import { normalizeShareTerms, type ShareTerms } from './shareTerms';

/** What a shared bot may do on its owner's computer. */
export interface GuestComputer {
  files: { canWrite: boolean; folders: string[] } | null;
  browser: { canAct: boolean } | null;
  apps: string[] | null;
  /** The bot may use the AI subscriptions that are signed in on the computer. */
  hasLocalAi: boolean;
  /** The bot changes things without asking for approval. */
  isTrusted: boolean;
}

/** The preview of a shared bot, before the guest accepts it. */
export interface Invitation {
  botName: string;
  avatar: string;
  /** May be a general text without a name. */
  invitedBy: string;
  tier: string;
  /**
   * The texts that describe the invitation: first what the guest may do with the bot, then which
   * computer the bot can use.
   */
  lines: CatalogText[];
  callToAction: string;
  /** The guest also has to confirm in Telegram. */
  needsTelegram: boolean;
  terms: ShareTerms;
  limit: LimitRecord | undefined;
  /** Null if the bot has no access to a computer. */
  computer: GuestComputer | null;
}

const readNames = (list: unknown): string[] =>
  asList(list)
    .map((name) => asSentText(name).trim().slice(0, 120))
    .filter(Boolean);

function readComputer(raw: RawRecord): GuestComputer | null {
  const sources = [raw, asRecord(raw.capability_overrides), asRecord(raw.share_contents_v3)];
  const isOpen = sources
    .map((place) => place.allow_owner_bridge)
    .find((value) => typeof value === 'boolean');
  const scopes = sources.map((place) => place.computer_scopes).find(isRecord);
  if (!isOpen || !scopes) return null;
  const files = asRecord(scopes.files);
  const browser = asRecord(scopes.browser);
  const apps = asRecord(scopes.apps);
  return {
    files: asTrue(files.enabled)
      ? { canWrite: files.access === 'read_write', folders: readNames(files.folders) }
      : null,
    browser: asTrue(browser.enabled) ? { canAct: browser.mode === 'act' } : null,
    apps: asTrue(apps.enabled) ? readNames(apps.allowed) : null,
    hasLocalAi: asTrue(asRecord(scopes.local_ai_subscriptions).enabled),
    isTrusted: scopes.approval_mode === 'trusted',
  };
}

export function normalizeInvitation(value: unknown): Invitation {
  const raw = asRecord(value);
  return {
    botName: asSentText(raw.bot_name),
    avatar: asSentText(raw.avatar),
    invitedBy: asSentText(raw.invited_by),
    tier: asSentText(raw.trust_tier),
    lines: normalizeCatalogTexts(raw.summary_lines),
    callToAction: asSentText(raw.cta_label),
    needsTelegram: asTrue(raw.requires_telegram_confirm),
    terms: normalizeShareTerms(raw),
    limit: normalizeLimit(raw),
    computer: readComputer(raw),
  };
}
