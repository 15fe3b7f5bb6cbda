/*
 * Stores the listings of the showcase and finds, ranks, withdraws and reports them. Built-in bots
 * are copied from the program into the database when the showcase is first read, and
 * `updatedDatabases` keeps this from being repeated in the same process. Lookups for visitors pass
 * through `isVisible`, while `requireListing` skips that check for callers that must also deal
 * with hidden listings. A withdrawal only marks the stored texts, so the row, its id and its
 * address remain and are used again when the owner publishes the same bot later.
 */
import { collapseText, slugify } from '../../src/engine/migration/text';
import { readForeign } from '../base/database/readForeign';
import { notFound } from '../base/http/apiError';
import { newId } from '../base/ids';
import { translate } from '../base/texts/language';
import { type Engine, type Workspace, workspaceOf } from '../context';
import { isBlocked } from '../people/accountInvites';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { countMatchingWords } from '../rooms/pickBot';
import { findGrantOfBot } from '../sharing/grants';
import { hostModel, SHOWCASE_ACCOUNT } from '../sharing/hostModel';
import { SharingError } from '../sharing/sharingErrors';
import { changeBot, createBot, findBot, requireBot } from '../workspaces/bots/bots';
import { reportIncident } from '../workspaces/threads/incidents';
import { builtInListings } from './builtInListings';

/**
 * Stored as JSON in the column `record` and read back without a check of its shape. Rows written
 * earlier may therefore lack a field that is added here later.
 */
export interface ListingTexts {
  title: string;
  tagline: string;
  useCases: string[];
  examples: { prompt: string; answer: string }[];
  price?: string | undefined;
  website?: string | undefined;
  hasDemo: boolean;
  /** The owner has withdrawn the listing. Its address stays reserved for them. */
  isWithdrawn?: true;
}

/**
 * Requests and reports refer to `id`, and `slug` is the address. Publishing the bot again changes
 * neither, even if its title is new.
 */
export interface Listing {
  id: string;
  slug: string;
  ownerId: string;
  /** The bot in the owner's workspace. */
  botId: string;
  createdAt: number;
  /** Null for built-in bots, whose texts are part of the program. */
  texts: ListingTexts | null;
}

type ListingRow = Omit<Listing, 'texts'> & { record: string };
/**
 * Built-in listings store the JSON value `null`, which becomes `texts: null` here without a
 * special case. A record that is not valid JSON throws.
 */
const parseListing = ({ record, ...row }: ListingRow): Listing => ({
  ...row,
  texts: JSON.parse(record),
});

function insertListing({ db, clock }: Engine, listing: Omit<Listing, 'createdAt'>): void {
  const { id, slug, ownerId, botId, texts } = listing;
  db.run(
    `INSERT INTO listings (id, slug, ownerId, botId, createdAt, record) VALUES (?, ?, ?, ?, ?, ?)`,
    ...[id, slug, ownerId, botId, clock.now(), JSON.stringify(texts)],
  );
}

/**
 * Ignores visibility on purpose of its callers: `publishListing` must see that a withdrawn listing
 * still occupies its slug. The type of `column` limits what is put into the SQL to two names.
 */
const findListingRow = ({ db }: Pick<Engine, 'db'>, column: 'id' | 'slug', value: string) => {
  const row = db.first<ListingRow>(`SELECT * FROM listings WHERE ${column} = ?`, value);
  return row && parseListing(row);
};

/**
 * Kept in memory only, so a new process compares the built-in bots with the database again. The
 * weak set does not keep a database object alive after its engine is gone.
 */
const updatedDatabases = new WeakSet<Engine['db']>();

/** Adds or updates the built-in bots of this version when a visitor first opens the showcase. */
function updateBuiltInListings(engine: Engine): void {
  if (updatedDatabases.has(engine.db)) return;
  const w = workspaceOf(engine, SHOWCASE_ACCOUNT);
  engine.db.transaction(() => {
    const sql = 'INSERT OR IGNORE INTO accounts (id, createdAt) VALUES (?, ?)';
    // The account has to exist before bots and listings can belong to it. On later runs `OR
    // IGNORE` leaves the row and its first creation time alone.
    engine.db.run(sql, SHOWCASE_ACCOUNT, engine.clock.now());
    for (const { slug, texts, instructions } of builtInListings) {
      const { title, tagline: description } = texts.en;
      const settings = { name: title, description, instructions, modelSelection: hostModel };
      // The slug identifies a built-in bot. One with a changed slug is added as a new bot, and the
      // row of the old slug stays.
      const existing = findListingRow(engine, 'slug', slug);
      if (!existing) {
        const { id: botId } = createBot(w, settings);
        insertListing(engine, {
          id: `lst_${slug}`,
          slug,
          ownerId: SHOWCASE_ACCOUNT,
          botId,
          texts: null,
        });
      } else if (requireBot(w, existing.botId).settings.instructions !== instructions) {
        // Reached only if the instructions differ; the name, description and model are then
        // brought up to date with them. A new title alone does not lead here.
        changeBot(w, existing.botId, settings);
      }
    }
    // Marked only after the commit: if the transaction is rolled back, the next read tries the
    // update again.
    engine.db.afterCommit(() => updatedDatabases.add(engine.db));
  });
}

/**
 * A listing is hidden while its bot is archived or deleted, its owner has no access to this
 * engine, or the owner has withdrawn it.
 */
function isVisible(engine: Engine, { ownerId, botId, texts }: Listing): boolean {
  // The bot is looked up in its owner's workspace, whoever is asking. Built-in listings have no
  // texts and so cannot count as withdrawn.
  const bot = findBot(workspaceOf(engine, ownerId), botId);
  const isBotAvailable = bot !== undefined && !bot.settings.hidden && !texts?.isWithdrawn;
  return isBotAvailable && !isBlocked(engine, ownerId);
}

/**
 * Takes the raw row rather than a listing, so that parsing, too, happens inside the `readForeign`
 * call of `searchListings`.
 */
function findIfVisible(engine: Engine, row: ListingRow): Listing | undefined {
  const listing = parseListing(row);
  return isVisible(engine, listing) ? listing : undefined;
}

function findVisible(engine: Engine, column: 'id' | 'slug', value: string): Listing | undefined {
  // Comes before the lookup, so that the address of a built-in bot works even if nobody has opened
  // the list on this database yet.
  engine.db.attempt(() => updateBuiltInListings(engine));
  const listing = findListingRow(engine, column, value);
  return listing && isVisible(engine, listing) ? listing : undefined;
}

export const findVisibleListing = (engine: Engine, id: string): Listing | undefined =>
  findVisible(engine, 'id', id);

/** Also returns hidden listings. */
export function requireListing(engine: Pick<Engine, 'db'>, id: string): Listing {
  const listing = findListingRow(engine, 'id', id);
  if (!listing) throw notFound('listing');
  return listing;
}

export function requireVisibleListing(engine: Engine, id: string): Listing {
  const listing = findVisibleListing(engine, id);
  if (!listing) throw notFound('listing');
  return listing;
}

export function requireListingBySlug(engine: Engine, slug: string): Listing {
  const listing = findVisible(engine, 'slug', slug);
  if (!listing) throw notFound('listing');
  return listing;
}

/**
 * Also finds a withdrawn listing, which `publishListing` needs in order to reuse its id and slug.
 */
function findListingOfBot(w: Workspace, botId: string): Listing | undefined {
  const sql = 'SELECT * FROM listings WHERE ownerId = ? AND botId = ?';
  const row = w.db.first<ListingRow>(sql, w.accountId, botId);
  return row && parseListing(row);
}

/**
 * Returns undefined for a bot that was never listed as well as for one whose listing is hidden at
 * the moment.
 */
export function getSlugOfBot(w: Workspace, botId: string): string | undefined {
  const listing = findListingOfBot(w, botId);
  return listing && isVisible(w, listing) ? listing.slug : undefined;
}

/**
 * A built-in bot is searched in the texts of all its languages at once, so a query matches
 * whatever language the visitor reads. The defaults stand in for the null texts of such a bot.
 */
const getSearchText = ({ slug, texts }: Listing): string => {
  const builtIn = builtInListings.find((one) => one.slug === slug)?.texts;
  const { title = '', tagline = '', useCases = [] } = texts ?? {};
  const builtInTexts = builtIn ? Object.values(builtIn).flatMap((one) => Object.values(one)) : [];
  return [title, tagline, ...useCases, ...builtInTexts].join(' ');
};

/**
 * Returns all visible listings, the best matches for the query first. The client ranks them
 * further.
 */
export function searchListings(engine: Engine, query: string): Listing[] {
  engine.db.attempt(() => updateBuiltInListings(engine));
  // The comparison yields 1 for built-in bots, so they come first, then the newest listings;
  // `rowid` settles equal times. The sort below is stable, so this order remains among listings
  // with equally many matches.
  const rows = engine.db.all<ListingRow>(
    'SELECT * FROM listings ORDER BY ownerId = ? DESC, createdAt DESC, rowid',
    SHOWCASE_ACCOUNT,
  );
  // A hidden listing and a row that cannot be read both end up as an empty array, which `flatMap`
  // drops. One damaged row thus does not empty the whole list.
  const open = rows.flatMap((row) => readForeign(() => findIfVisible(engine, row)) ?? []);
  // Counts once per listing instead of at each comparison. With 0, 2 and 1 matches for three
  // listings, the second comes first, then the third, then the first.
  const matchCounts = new Map(
    open.map((one) => [one, countMatchingWords(query, getSearchText(one))]),
  );
  return open.toSorted((one, other) => (matchCounts.get(other) ?? 0) - (matchCounts.get(one) ?? 0));
}

const changeTexts = ({ db }: Engine, { id }: Listing, texts: ListingTexts) =>
  db.run('UPDATE listings SET record = ? WHERE id = ?', JSON.stringify(texts), id);

/** Adds a bot of the person to the showcase. If it is listed already, its texts are replaced. */
export function publishListing(w: Workspace, botId: string, given: ListingTexts): Listing {
  // `given.price &&` passes a missing price on as it is instead of handing it to `collapseText`.
  const texts = {
    ...given,
    title: collapseText(given.title),
    tagline: collapseText(given.tagline),
    useCases: given.useCases.map(collapseText),
    price: given.price && collapseText(given.price),
  };
  requireBot(w, botId);
  // Guests cannot publish a bot that was lent to them.
  if (findGrantOfBot(w, botId)) throw new SharingError('ERR_NOT_YOUR_BOT');
  return w.db.transaction(() => {
    const existing = findListingOfBot(w, botId);
    if (existing) {
      // The whole record is replaced. Texts given without `isWithdrawn` therefore bring a
      // withdrawn listing back at its old address.
      changeTexts(w, existing, texts);
      // The check for visibility runs inside the transaction: for an archived bot it throws, and
      // the new texts are not kept.
      return requireVisibleListing(w, existing.id);
    }
    // Addresses are read aloud and typed, so they use only ASCII letters, digits and hyphens.
    const [id, word] = [newId(), slugify(texts.title) || 'bot'];
    // If `garden` and `garden-2` are taken, the loop ends with `garden-3`. Withdrawn and built-in
    // listings count as taken too. A title that leaves nothing usable gives `bot`.
    let slug = word;
    for (let next = 2; findListingRow(w, 'slug', slug); next += 1) slug = `${word}-${next}`;
    insertListing(w, { id, slug, ownerId: w.accountId, botId, texts });
    return requireVisibleListing(w, id);
  });
}

/** Removes a bot from the showcase. People who have it already keep it. */
export function withdrawListing(w: Workspace, slug: string): void {
  // The lookup finds visible listings only, so withdrawing a second time gives “not found”.
  const listing = requireListingBySlug(w, slug);
  // Somebody else's listing gets the same answer as an unknown address. Built-in listings have no
  // texts to mark and cannot be withdrawn.
  if (listing.ownerId !== w.accountId || !listing.texts) throw notFound('listing');
  changeTexts(w, listing, { ...listing.texts, isWithdrawn: true });
}

/** The reasons as the report shows them, by the value of the pressed button. */
export const reportReasons = {
  spam: 'spam',
  fraud: 'fraud',
  broken: 'it does not work',
  other: 'another reason',
} as const;

/**
 * Stores the report and informs the owner of the engine, not the owner of the reported bot.
 */
export function reportListing(
  w: Workspace,
  listing: Listing,
  reason: keyof typeof reportReasons,
  comment: string,
): void {
  w.db.run(
    'INSERT INTO listingReports (listingId, accountId, at, reason, comment) VALUES (?, ?, ?, ?, ?)',
    ...[listing.id, w.accountId, w.clock.now(), reason, comment],
  );
  const text = 'Somebody reported the bot “{bot}” in Explore ({reason}). {comment}';
  // Built-in listings have no texts of their own, so their slug stands in for the title.
  const bot = listing.texts?.title ?? listing.slug;
  // The reason is translated for this account, which reads the report, and not into the language
  // of the person who sends it.
  const engineOwner = workspaceOf(w, LOOPBACK_ACCOUNT);
  // Reports of one listing for the same reason share a cause; the comment is not part of it.
  reportIncident(engineOwner, {
    cause: `report:${listing.id}:${reason}`,
    text,
    values: { bot, reason: translate(engineOwner, reportReasons[reason]), comment },
  });
}
