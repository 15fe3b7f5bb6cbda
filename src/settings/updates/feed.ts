/*
 * Loads announcements from two sources and turns loosely shaped JSON into checked cards. Each
 * source is read and parsed separately, and the results are then joined and parsed once more,
 * which removes duplicates across sources. A card needs an id, a title, a channel, at least one
 * usable bullet and a display period that includes the present, or it is dropped. A failed source
 * adds an error text instead of stopping the load.
 */
import { asRecord, collect, oneOf, type RawRecord } from '../../engine/records/coerce';
import type { Announcement, NewsChannel } from '../../engine/records/updates';
import { isUsableTime } from '../../i18n/isUsableTime';
import { currentLanguage } from '../../i18n/translate';
import { fetchJsonCapped } from './fetchJsonCapped';

export const FEED_PATH = '/feed/announcements.json';
/**
 * The order is a priority: if both sources have a card with the same id, the one from the first
 * path is kept.
 */
const SOURCES = ['/api/announcements', FEED_PATH];
const MAX_CARDS = 50;

// biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern finds control characters
const controlCharacters = /[\u0000-\u0008\u000B\u000C\u000E-\u001F\u007F]/g;
/**
 * Must not get the g flag: test would then remember its position between calls and could miss
 * markup.
 */
const markupPattern = /<\/?[a-z!][^>]*>|<script|javascript\s*:/i;

/**
 * Returns a text of the news. Returns null if it contains markup, because removing the markup
 * would not be safe.
 */
export function plainFeedText(value: unknown, limit = 600): string | null {
  if (typeof value !== 'string') return null;
  // Control characters are removed before the markup test, so that one inside 'javascript:' cannot
  // hide it from the pattern.
  const text = value.replace(controlCharacters, '').trim();
  return text === '' || text.length > limit || markupPattern.test(text) ? null : text;
}

/**
 * A plain string serves every language. In an object, English is used only if the current language
 * is missing; an empty text in the current language gives null.
 */
export function localizedFeedText(value: unknown, limit?: number): string | null {
  if (typeof value === 'string') return plainFeedText(value, limit);
  const texts = asRecord(value);
  return plainFeedText(texts[currentLanguage()] ?? texts.en, limit);
}

/**
 * Takes a date string or a number of milliseconds. The fallback sets the meaning of a missing
 * time: now for a start, null for an end.
 */
export function feedTimeMs<Default>(value: unknown, fallback: Default): number | Default {
  const time = typeof value === 'string' ? Date.parse(value) : value;
  return isUsableTime(time) ? time : fallback;
}

/**
 * The keys are also the list of names that getChannel accepts.
 */
const channelNames: Record<string, NewsChannel> = {
  security: 'security',
  tip: 'security',
  product: 'product',
  release: 'product',
  releases: 'product',
  partner: 'partner',
  sponsor: 'partner',
};
const idPrefixes: [string, NewsChannel][] = [
  ['tolva-sec-', 'security'],
  ['tolva-prod-', 'product'],
  ['tolva-partner-', 'partner'],
];

/**
 * The first recognized name among channel, kind and type wins, so an unknown channel does not hide
 * a known type. The id prefix is the last resort, and without a match the card is dropped.
 */
function getChannel({ channel, kind, type }: RawRecord, id: string): NewsChannel | undefined {
  const names = Object.keys(channelNames);
  const named = [channel, kind, type].map((name) => oneOf(name, names)).find(Boolean);
  return named ? channelNames[named] : idPrefixes.find(([start]) => id.startsWith(start))?.[1];
}

function safeLink({ url, link, actionUrl, primary }: RawRecord): string | null {
  // Takes the first field that is present, not the first valid one: a bad url is not replaced by a
  // good link. A rejected address costs the card only its link.
  const rawUrl = url ?? link ?? actionUrl ?? asRecord(asRecord(primary).action).url;
  if (typeof rawUrl !== 'string' || !URL.canParse(rawUrl)) return null;
  const { protocol, href } = new URL(rawUrl);
  return protocol === 'https:' ? href : null;
}

export function normalizeAnnouncement(value: unknown, now: number): Announcement | null {
  const raw = asRecord(value);
  const id = plainFeedText(raw.id, 120);
  const title = localizedFeedText(raw.title, 240);
  const channel = id === null ? undefined : getChannel(raw, id);
  const startsAt = feedTimeMs(raw.startsAt ?? raw.starts, now);
  const endsAt = feedTimeMs(raw.endsAt ?? raw.ends, null);
  const points = Array.isArray(raw.bullets) ? raw.bullets : [raw.body ?? raw.text];
  // The cut to three comes after the unusable points are removed, so these take no place.
  const bullets = collect(points, (point) => localizedFeedText(point)).slice(0, 3);
  const isNow = startsAt <= now && (endsAt === null || endsAt > now);
  if (!id || !title || !channel || bullets.length === 0 || !isNow) return null;
  return { id, channel, title, bullets, startsAt, endsAt, url: safeLink(raw) };
}

/** Returns the current announcements without duplicates, the newest first. */
export function parseAnnouncements(value: unknown, now = Date.now()): Announcement[] {
  const { cards, announcements, items } = asRecord(value);
  const list = [value, cards, announcements, items].find(Array.isArray) ?? [];
  const cardsById = new Map<string, Announcement>();
  // The limit counts raw elements, including those that are rejected afterwards.
  for (const element of list.slice(0, MAX_CARDS)) {
    const card = normalizeAnnouncement(element, now);
    if (card && !cardsById.has(card.id)) cardsById.set(card.id, card);
  }
  return [...cardsById.values()].sort((a, b) => b.startsAt - a.startsAt);
}

/**
 * Turns each failure into an error text and does not reject, which the Promise.all in
 * loadAnnouncements relies on.
 */
async function readSource(path: string): Promise<{ cards: Announcement[]; error?: string }> {
  try {
    const { ok, status, value } = await fetchJsonCapped(path);
    return ok
      ? { cards: parseAnnouncements(value) }
      : { cards: [], error: `Announcements HTTP ${status}` };
  } catch (error) {
    return { cards: [], error: (error instanceof Error && error.message) || 'Feed unavailable' };
  }
}

/** Loads the announcements of all sources. If one source fails, the others are still returned. */
export async function loadAnnouncements(): Promise<{ cards: Announcement[]; errors: string[] }> {
  // Promise.all keeps the order of SOURCES whichever answer arrives first. The joined cards can be
  // parsed again because a finished card uses field and channel names that the parser accepts, and
  // MAX_CARDS then limits the joined list too.
  const answers = await Promise.all(SOURCES.map(readSource));
  return {
    cards: parseAnnouncements(answers.flatMap(({ cards }) => cards)),
    errors: answers.flatMap(({ error }) => error ?? []),
  };
}
