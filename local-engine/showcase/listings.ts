import { slugify } from '../../src/engine/migration/text';
import { notFound } from '../base/http/refusal';
import { newId } from '../base/ids';
import { phrase } from '../base/words/language';
import { type Engine, type Workspace, workspaceOf } from '../context';
import { changeBot, createBot, findBot, lookUpBot } from '../homes/bots/bots';
import { reportIncident } from '../homes/threads/incidents';
import { isShut } from '../people/invitations';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { countFitting } from '../rooms/pickBot';
import { findGrantOf } from '../sharing/grants';
import { hostModel } from '../sharing/hosts';
import { SharingRefusal } from '../sharing/refusals';
import { ownListings } from './ownListings';

/** The home of the bots that every showcase has. Nobody signs in there. */
export const SHOWCASE = 'showcase';

/** What the owner of a bot says of it. */
export interface ListingTexts {
  title: string;
  tagline: string;
  useCases: string[];
  examples: { prompt: string; answer: string }[];
  price?: string | undefined;
  website?: string | undefined;
  hasDemo: boolean;
  /** Its owner has taken it out. The address stays theirs. */
  isWithdrawn?: true;
}

export interface Listing {
  id: string;
  slug: string;
  ownerId: string;
  /** The bot at its owner's. */
  botId: string;
  createdAt: number;
  /** Of the engine's own bots they stand in the program. */
  texts: ListingTexts | null;
}

type Row = Omit<Listing, 'texts'> & { record: string };
const read = ({ record, ...row }: Row): Listing => ({ ...row, texts: JSON.parse(record) });

function store({ db, clock }: Engine, listing: Omit<Listing, 'createdAt'>): void {
  const { id, slug, ownerId, botId, texts } = listing;
  db.run(
    `INSERT INTO listings (id, slug, ownerId, botId, createdAt, record) VALUES (?, ?, ?, ?, ?, ?)`,
    ...[id, slug, ownerId, botId, clock.now(), JSON.stringify(texts)],
  );
}

const lookUp = ({ db }: Pick<Engine, 'db'>, column: 'id' | 'slug', value: string) => {
  const row = db.first<Row>(`SELECT * FROM listings WHERE ${column} = ?`, value);
  return row && read(row);
};

const opened = new WeakSet<Engine['db']>();

/** Puts the engine's own bots into the showcase, as this version knows them, once somebody looks. */
function openShowcase(engine: Engine): void {
  if (opened.has(engine.db)) return;
  const w = workspaceOf(engine, SHOWCASE);
  engine.db.transaction(() => {
    const sql = 'INSERT OR IGNORE INTO accounts (id, createdAt) VALUES (?, ?)';
    engine.db.run(sql, SHOWCASE, engine.clock.now());
    for (const { slug, texts, instructions } of ownListings) {
      const { title: name, tagline: description } = texts.en;
      const settings = { name, description, instructions, modelSelection: hostModel };
      const known = lookUp(engine, 'slug', slug);
      if (!known) {
        const { id: botId } = createBot(w, settings);
        store(engine, { id: `lst_${slug}`, slug, ownerId: SHOWCASE, botId, texts: null });
      } else if (findBot(w, known.botId).settings.instructions !== instructions) {
        changeBot(w, known.botId, settings);
      }
    }
    engine.db.afterCommit(() => opened.add(engine.db));
  });
}

/** Whether its bot is still there to be tried. */
function isOpen(engine: Engine, { ownerId, botId, texts }: Listing): boolean {
  const bot = lookUpBot(workspaceOf(engine, ownerId), botId);
  const isThere = bot !== undefined && !bot.settings.hidden && !texts?.isWithdrawn;
  return isThere && !isShut(engine, ownerId);
}

function lookUpOpen(engine: Engine, column: 'id' | 'slug', value: string): Listing | undefined {
  engine.db.attempt(() => openShowcase(engine));
  const listing = lookUp(engine, column, value);
  return listing && isOpen(engine, listing) ? listing : undefined;
}

export const lookUpListing = (engine: Engine, id: string): Listing | undefined =>
  lookUpOpen(engine, 'id', id);

/** Also one that is shown no more. */
export function readListing(engine: Pick<Engine, 'db'>, id: string): Listing {
  const listing = lookUp(engine, 'id', id);
  if (!listing) throw notFound('listing');
  return listing;
}

export function findListing(engine: Engine, id: string): Listing {
  const listing = lookUpListing(engine, id);
  if (!listing) throw notFound('listing');
  return listing;
}

export function findBySlug(engine: Engine, slug: string): Listing {
  const listing = lookUpOpen(engine, 'slug', slug);
  if (!listing) throw notFound('listing');
  return listing;
}

function findOfBot(w: Workspace, botId: string): Listing | undefined {
  const sql = 'SELECT * FROM listings WHERE ownerId = ? AND botId = ?';
  const row = w.db.first<Row>(sql, w.accountId, botId);
  return row && read(row);
}

/** Where a bot of the person stands in the showcase. */
export function slugOfBot(w: Workspace, botId: string): string | undefined {
  const listing = findOfBot(w, botId);
  return listing && isOpen(w, listing) ? listing.slug : undefined;
}

const wordsOf = ({ slug, texts }: Listing): string => {
  const own = ownListings.find((one) => one.slug === slug)?.texts;
  const { title = '', tagline = '', useCases = [] } = texts ?? {};
  const said = own ? Object.values(own).flatMap((one) => Object.values(one)) : [];
  return [title, tagline, ...useCases, ...said].join(' ');
};

/** All of them, those that fit the words of a task first. The page says which are the best. */
export function listListings(engine: Engine, query: string): Listing[] {
  engine.db.attempt(() => openShowcase(engine));
  const rows = engine.db.all<Row>(
    'SELECT * FROM listings ORDER BY ownerId = ? DESC, createdAt DESC, rowid',
    SHOWCASE,
  );
  const open = rows.map(read).filter((listing) => isOpen(engine, listing));
  const fits = new Map(open.map((one) => [one, countFitting(query, wordsOf(one))]));
  return open.toSorted((one, other) => (fits.get(other) ?? 0) - (fits.get(one) ?? 0));
}

const setTexts = ({ db }: Engine, { id }: Listing, texts: ListingTexts) =>
  db.run('UPDATE listings SET record = ? WHERE id = ?', JSON.stringify(texts), id);

/** Shows a bot of the person to everybody; shown already, it changes its texts. */
export function publish(w: Workspace, botId: string, texts: ListingTexts): Listing {
  findBot(w, botId);
  // What was lent is not shown as one's own.
  if (findGrantOf(w, botId)) throw new SharingRefusal('ERR_NOT_YOUR_BOT');
  return w.db.transaction(() => {
    const known = findOfBot(w, botId);
    if (known) {
      setTexts(w, known, texts);
      return findListing(w, known.id);
    }
    // An address is read aloud and typed: it has no other letters than these.
    const [id, word] = [newId(), slugify(texts.title) || 'bot'];
    let slug = word;
    for (let next = 2; lookUp(w, 'slug', slug); next += 1) slug = `${word}-${next}`;
    store(w, { id, slug, ownerId: w.accountId, botId, texts });
    return findListing(w, id);
  });
}

/** Shows a bot of the person to nobody any more. Whoever has it keeps it. */
export function withdraw(w: Workspace, slug: string): void {
  const listing = findBySlug(w, slug);
  if (listing.ownerId !== w.accountId || !listing.texts) throw notFound('listing');
  setTexts(w, listing, { ...listing.texts, isWithdrawn: true });
}

/** What the reader of a report is told of the button that was pressed. */
export const reportReasons = {
  spam: 'spam',
  fraud: 'fraud',
  broken: 'it does not work',
  other: 'another reason',
} as const;

/** Tells the owner of this engine that something is wrong with a bot. */
export function report(
  w: Workspace,
  listing: Listing,
  reason: keyof typeof reportReasons,
  comment: string,
): void {
  w.db.run(
    'INSERT INTO listingReports (listingId, accountId, at, reason, comment) VALUES (?, ?, ?, ?, ?)',
    ...[listing.id, w.accountId, w.clock.now(), reason, comment],
  );
  const text = 'Somebody reports the bot “{bot}” in Explore ({reason}). {comment}';
  const bot = listing.texts?.title ?? listing.slug;
  const keeper = workspaceOf(w, LOOPBACK_ACCOUNT);
  reportIncident(keeper, {
    cause: `report:${listing.id}:${reason}`,
    text,
    values: { bot, reason: phrase(keeper, reportReasons[reason]), comment },
  });
}
