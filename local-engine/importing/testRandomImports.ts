/*
 * Plays random imports, syncs, power cuts, backups and user changes against a test engine, and
 * checks after each import that the bots have what they should. An import step reads the bots
 * before and after, derives the expected contents from the earlier state and the edition, and
 * throws at the first difference. The expectation remembers what the database no longer shows,
 * such as texts that arrived once and were deleted since. Steps that only change something are not
 * checked themselves; the next import starts from what they left.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { vi } from 'vitest';
import { getCardKey } from '../../src/engine/migration/buildDocument';
import { withoutFrontMatter } from '../../src/engine/migration/fields';
import { deleteBot } from '../bot/manage/deleteBot';
import { makeRandom, pick, type Random } from '../bot/turn/testWatchedConversation';
import { workspaceOf } from '../context';
import { TestEngine } from '../testEngine';
import { ImportingPage } from '../testing/imports-2026/ImportingPage';
import { databasePathIn, restoreSnapshot, takeSnapshot } from '../workspaces/backup/snapshot';
import { changeBot } from '../workspaces/bots/bots';
import { changeNote, findNote, listTopicPaths } from '../workspaces/memory/memory';
import { changeRoutine, deleteRoutine } from '../workspaces/routines/routines';
import { deleteSkill, setSkillEnabled } from '../workspaces/skills/skills';
import { type Edition, OtherAssistant } from './testRandomExports';

/** What a bot has. Texts that are switched on or changed here are marked or have other words. */
interface Contents {
  /**
   * Helps to find the bot of an agent, but is not compared.
   */
  name: string;
  instructions: string;
  /**
   * A split document has one entry for each piece, marked with “ …” at its end.
   */
  skills: string[];
  routines: string[];
  memories: string[];
  /** Each chat as its name and its messages. */
  chats: string[];
}

/**
 * By the id of the bot.
 */
type Bots = Map<string, Contents>;

const lists = ['skills', 'routines', 'memories', 'chats'] as const;

/** Removes the items from a list if it has all of them. */
function takeItems(list: string[], items: string[]): boolean {
  // Works on a copy, so that a failure leaves the list as it was. Repeated items must be there as
  // often: two “a” cannot be taken from “a, b”. On success the same array is refilled, because
  // callers go on using it.
  const rest = [...list];
  for (const item of items) {
    if (!rest.includes(item)) return false;
    rest.splice(rest.indexOf(item), 1);
  }
  list.splice(0, list.length, ...rest);
  return true;
}

/** What the user has received, as the rules of imports see it. */
class Expectation {
  /** The bots of the agents, also deleted ones. */
  readonly homes = new Map<string, string>();
  /** The texts that each bot has received, with their numbers. */
  readonly received = new Map<string, Set<string>>();
  /** The agents of all bots, also of deleted ones. */
  readonly owners = new Map<string, string>();
  /** The bots in which the chats arrived first. */
  readonly places = new Map<string, string>();

  /**
   * The sets inside `received` need a deep copy; otherwise texts noted later would also appear in
   * the backup.
   */
  copy = (): Expectation =>
    Object.assign(new Expectation(), {
      ...{ homes: new Map(this.homes), owners: new Map(this.owners), places: new Map(this.places) },
      received: structuredClone(this.received),
    });

  has(botId: string, text: string): boolean {
    return this.received.get(botId)?.has(text) ?? false;
  }

  note(botId: string, text: string): void {
    this.received.set(botId, (this.received.get(botId) ?? new Set()).add(text));
  }

  /**
   * Adds what is new of an agent to its bot. After a power cut, this is only what has `arrived`.
   * `refused` is a memory that the user has switched off in the review. Without a review, it stays
   * away.
   */
  addTexts(
    botId: string,
    bot: Contents,
    agent: Edition['agents'][number],
    { arrived, refused, isSync }: { arrived?: Contents; refused: string; isSync: boolean },
  ): void {
    const { instructions } = agent;
    // After a power cut, instructions that the bot does not show count as not arrived and are not
    // noted, so that a later import may still bring them.
    const isSet = !arrived || arrived.instructions === instructions;
    if (isSet && instructions && !this.has(botId, `instructions ${instructions}`)) {
      // Instructions belong to the user if no import has set this text, or if they are empty
      // although an import once set some. After an import of “A”, both “Mine 5” and a cleared
      // field are therefore kept.
      const isOwn = bot.instructions
        ? !this.has(botId, `set ${bot.instructions}`)
        : this.has(botId, 'instructions');
      if (!isOwn) {
        bot.instructions = instructions;
        for (const text of [`instructions ${instructions}`, `set ${instructions}`, 'instructions'])
          this.note(botId, text);
      }
    }
    for (const list of ['skills', 'routines', 'memories'] as const) {
      // Equal texts of one agent are numbered. Two skills “X” get the keys “skills X 1” and
      // “skills X 2”, so the second is not mistaken for one that was received.
      const counts = new Map<string, number>();
      for (const whole of agent[list]) {
        // A skill is a list of pieces, while a routine or memory is a single string. Both become a
        // list here.
        const pieces = [whole].flat().map((text, _, all) => (all.length > 1 ? `${text} …` : text));
        const keys = pieces.map((text) => {
          const count = (counts.get(text) ?? 0) + 1;
          counts.set(text, count);
          return `${list} ${text} ${count}`;
        });
        // One unknown piece is enough to bring the whole document again, including pieces it
        // shares with an earlier one.
        if (keys.every((key) => this.has(botId, key))) continue;
        // Only the refusal is noted, not the keys of the text. A later sync then leaves the memory
        // out, while an import with a review can still add it.
        if (whole === refused) this.note(botId, `refused ${whole}`);
        if (whole === refused || (isSync && this.has(botId, `refused ${whole}`))) continue;
        // Takes the pieces out of what arrived, so that one stored item cannot account for two
        // expected ones.
        if (arrived && !takeItems(arrived[list], pieces)) continue;
        bot[list].push(...pieces);
        for (const key of keys) this.note(botId, key);
      }
    }
  }
}

/**
 * Long pieces are padded with x. The padding is shortened to the mark that `addTexts` expects: “a
 * skill 7 xxx” becomes “a skill 7 …”.
 */
const readPieces = (text: string) => withoutFrontMatter(text).replace(/ x+$/, ' …');

/** A user who imports exports of two assistants, and changes things in between. */
class RandomImports {
  readonly story: string[] = [];
  private readonly assistants = [new OtherAssistant(true), new OtherAssistant(false)];
  private expectation = new Expectation();
  private readonly backupFolder = mkdtempSync(join(tmpdir(), 'tolva-lives-'));
  /**
   * The expectation at the time of the last snapshot, or undefined before the first one. Both must
   * be restored together.
   */
  private backup: Expectation | undefined;
  private readonly page: ImportingPage;

  constructor(tolva: TestEngine) {
    this.page = new ImportingPage(tolva);
  }

  /**
   * Looked up at each use, because a power cut replaces the engine of the page.
   */
  private get w() {
    return workspaceOf(this.page.engine.engine, 'local');
  }

  async end(): Promise<void> {
    rmSync(this.backupFolder, { recursive: true });
    await this.page.engine.remove();
  }

  /** Reads the imported bots. */
  private read(): Bots {
    const { db } = this.w;
    const list = (sql: string, botId: string) =>
      db.all<{ text: string }>(`SELECT ${sql}`, botId).map(({ text }) => text);
    const bots = db.all<{ id: string; name: string; instructions: string | null }>(
      `SELECT id, record ->> '$.name' AS name, record ->> '$.instructions' AS instructions
        FROM bots WHERE name NOT IN ('Tolva', 'Mira', 'Otto')`,
    );
    // The lists are sorted, so that order does not matter in the comparison. Switched-on skills
    // and routines get “ (on)”, and a routine with another schedule shows it; an import that
    // changes either is thereby noticed. Only chats with an import mark are read, so the bot's own
    // chats do not disturb the result.
    return new Map(
      bots.map(({ id, name, instructions }) => [
        id,
        {
          name,
          instructions: instructions ?? '',
          skills: list(
            "text || IIF(isEnabled, ' (on)', '') AS text FROM skills WHERE botId = ?",
            id,
          )
            .map(readPieces)
            .sort(),
          routines: list(
            `prompt || IIF(schedule ->> '$.expression' = '0 9 * * 1-5', '', schedule)
              || IIF(isEnabled, ' (on)', '') AS text FROM routines WHERE botId = ?`,
            id,
          ).sort(),
          memories: listTopicPaths(this.w, id)
            .flatMap((path) => findNote(this.w, id, path)?.text.split('\n') ?? [])
            .flatMap((line) => /^- (.*)/.exec(line)?.[1] ?? [])
            .sort(),
          chats: list(
            `title || ': ' || IFNULL((SELECT group_concat(text) FROM (SELECT record ->> '$.text'
                AS text FROM messages WHERE threadId = threads.id ORDER BY text)), '') AS text
              FROM threads WHERE botId = ? AND record ->> '$.importedFrom' IS NOT NULL`,
            id,
          ).sort(),
        },
      ]),
    );
  }

  /** Finds the bots that have been created from agents of an edition. */
  private findNewHomes({ agents }: Edition, before: Bots, after: Bots): void {
    const { homes } = this.expectation;
    // Earlier homes stay known even when their bots are deleted, so none of them is assigned to a
    // second agent.
    const known = new Set(homes.values());
    for (const { id, name } of agents) {
      if (after.has(homes.get(id) ?? '')) continue;
      // Generated texts begin with the id of their agent, and the quotation mark in front ties the
      // match to the beginning of a text. The name decides only where it is not the one that
      // several agents share.
      const isHome = ([botId, bot]: [string, Contents]) =>
        !known.has(botId) &&
        (JSON.stringify([bot.instructions, bot.skills, bot.memories]).includes(`"${id} `) ||
          (bot.name === name && name !== 'Помощник'));
      const home = [...after].find(isHome)?.[0];
      if (!home) continue;
      homes.set(id, home);
      this.expectation.owners.set(home, id);
      known.add(home);
      // A power cut can leave a bot without contents. The next import must go on with it; a new
      // home beside such a bot of the same name is an error.
      const isBlank = ([botId, bot]: [string, Contents]) =>
        !known.has(botId) && bot.name === name && lists.every((list) => bot[list].length === 0);
      if (!before.has(home) && [...before].some(isBlank)) throw new Error(`A second bot for ${id}`);
    }
  }

  /** Returns what the bots should have after the import of an edition. */
  private expect(
    edition: Edition,
    before: Bots,
    after: Bots,
    { isSync, isCut, refused }: { isSync: boolean; isCut: boolean; refused: string },
  ) {
    const { homes, owners, places } = this.expectation;
    // Copied before new homes are entered, because a deleted bot can only be recognised by its
    // earlier home.
    const earlier = new Map(homes);
    this.findNewHomes(edition, before, after);
    const expected: Bots = structuredClone(before);
    const known = new Set(homes.values());
    // A power cut can leave a bot that has nothing yet.
    for (const [id, bot] of isCut ? after : [])
      if (!known.has(id) && lists.every((list) => bot[list].length === 0)) expected.set(id, bot);
    for (const agent of edition.agents) {
      // An agent whose bot was not found gets the key ''. Unless the power was cut, `compare` then
      // reports this bot as missing.
      const [home = '', earlierHome = ''] = [homes.get(agent.id), earlier.get(agent.id)];
      const isDeleted = earlierHome !== '' && !before.has(earlierHome);
      // A sync does not bring back a deleted bot, but an import does. After a power cut, agents
      // without a bot have not been reached yet.
      if ((isDeleted && isSync) || (isCut && !after.has(home))) continue;
      // A new bot begins empty. Since received texts are kept by bot id, it gets all texts of the
      // agent again, also those its deleted predecessor had.
      const bot = expected.get(home) ?? {
        ...{ name: agent.name, instructions: '' },
        ...{ skills: [], routines: [], memories: [], chats: [] },
      };
      expected.set(home, bot);
      // Leaves only what this import has brought, by removing what the bot had before. The clone
      // keeps `after` whole for the comparison.
      const arrived = isCut ? structuredClone(after.get(home)) : undefined;
      for (const list of lists)
        for (const item of bot[list]) if (arrived) takeItems(arrived[list], [item]);
      this.expectation.addTexts(home, bot, agent, { arrived, refused, isSync });
    }
    for (const { id, agentId, messages } of edition.chats) {
      const [place, home = ''] = [places.get(id), homes.get(agentId) ?? ''];
      // A chat that was deleted with its bot returns only to a new bot of the same agent.
      const isReturning = !place || owners.get(place) === agentId;
      // A chat stays in the bot where it first arrived, even if the agent named in the export has
      // changed since. If that bot is gone and the agent is another one, the chat is not expected
      // anywhere.
      const target = place && expected.has(place) ? place : isReturning ? home : '';
      const bot = expected.get(target);
      const isChat = (chat: string) => chat.startsWith(`${id}: `);
      const arrived = after.get(target)?.chats.find(isChat);
      if (!bot || (isCut && arrived === undefined)) continue;
      places.set(id, target);
      const stored = bot.chats.find(isChat);
      // After a power cut, only messages that were stored are expected.
      const texts = messages.filter((text) => !isCut || arrived?.includes(text));
      // Messages stored earlier remain, even if an older export lacks them. The slice removes the
      // title and “: ”, which are 7 characters for “chat5”. Splitting at commas works because the
      // generated texts contain none.
      for (const text of stored?.slice(id.length + 2).split(',') ?? []) if (text) texts.push(text);
      bot.chats = bot.chats.filter((chat) => chat !== stored);
      bot.chats.push(`${id}: ${[...new Set(texts)].sort().join()}`);
    }
    for (const bot of expected.values()) for (const list of lists) bot[list].sort();
    return expected;
  }

  private compare(expected: Bots, found: Bots): void {
    // Goes through the ids of both sides, so that a lost bot is found as well as an additional
    // one.
    for (const id of new Set([...expected.keys(), ...found.keys()])) {
      const [wanted, bot] = [expected.get(id), found.get(id)];
      if (!wanted || !bot) throw new Error(`${bot ? 'Unexpected' : 'Missing'}: ${bot ?? wanted}`);
      for (const field of ['instructions', ...lists] as const) {
        const [before, after] = [wanted[field], bot[field]].map((one) => JSON.stringify(one));
        if (before !== after)
          throw new Error(`${bot.name}: ${field}\n${before}\nbut found\n${after}`);
      }
    }
  }

  private async import(random: Random): Promise<void> {
    const assistant = pick(random, this.assistants);
    const { editions } = assistant;
    // The first import needs a new export. Later ones may repeat an old one, which must not double
    // or revive anything.
    const isNew = editions.length === 0 || random(3) > 0;
    const edition = isNew ? assistant.export(random(1e9)) : pick(random, editions);
    const isSync = random(3) === 0;
    const isCut = random(4) === 0;
    this.story.push(
      `${isSync ? 'asks for news in' : 'imports'} ${edition.file.platform} ${editions.indexOf(edition)}`,
    );
    const before = this.read();
    let [returning, refused] = ['', ''];
    const importing = isSync
      ? this.page.sync(edition.file)
      : this.page.importExport(edition.file, (on, { agents }) => {
          // Offers switched-on facts for refusal and switched-off memories for return. The
          // sentence that several agents share is left out, because the owner of a returning
          // memory is found by the id at its beginning.
          const cards = agents.flatMap((agent) =>
            agent.passport.cards
              .filter(({ enabled, body }) => (enabled ? / fact /.test(body) : !/^Every/.test(body)))
              .map((card) => ({ ...card, key: getCardKey(agent, card) })),
          );
          // Without a change in the review, both `refused` and `returning` stay empty. This is so
          // for each import that is cut.
          if (isCut || cards.length === 0 || random(3) > 0) return on;
          const { key, body, enabled } = pick(random, cards);
          if (enabled) refused = body;
          else returning = body;
          this.story.push(`  and ${enabled ? 'refuses' : 'wants back'} “${body}”`);
          return { ...on, [key]: !enabled };
        });
    if (isCut) await this.cutPower(importing, random(300));
    else await importing;
    const after = this.read();
    const expected = this.expect(edition, before, after, { isSync, isCut, refused });
    // A memory that the user wants back may already count as received, and then `addTexts` passes
    // over it. It is added here unless it is there, and the list is sorted again for the
    // comparison.
    if (returning) {
      const owner = edition.agents.find(({ id }) => returning.startsWith(`${id} `));
      const bot = expected.get(this.expectation.homes.get(owner?.id ?? '') ?? '');
      if (bot && !bot.memories.includes(returning)) bot.memories.push(returning);
      bot?.memories.sort();
    }
    this.compare(expected, after);
  }

  private async cutPower(importing: Promise<unknown>, delay: number): Promise<void> {
    // Each step of the import takes long enough to be stored.
    let time = 0;
    // Each reading of the clock is 100 ms later than the one before, however little time has
    // really passed.
    const clock = vi.spyOn(performance, 'now').mockImplementation(() => (time += 100));
    // The handler is attached before the wait, as the import may fail at any moment once the
    // engine goes down.
    const ended = importing.catch(() => {});
    await wait(delay);
    clock.mockRestore();
    // The page continues with the new engine, so the next read shows what survived.
    this.page.engine = await this.page.engine.cutPower();
    // The interrupted import must have ended before the bots are read.
    await ended;
    this.story.push(`  until the power is cut after ${delay} ms`);
  }

  /**
   * Each step has its own random numbers, so the number it draws does not shift the seeds of later
   * steps.
   */
  async step(seed: number): Promise<void> {
    const random = makeRandom(seed);
    await (random(2) === 0 ? this.import(random) : this.change(random));
  }

  private async makeBackup(): Promise<void> {
    // Clears the place for the new snapshot; `force` allows for there being none yet.
    rmSync(databasePathIn(this.backupFolder), { force: true });
    await takeSnapshot(this.w, this.backupFolder);
    // Copied only after the snapshot has succeeded, so a failed one does not replace the
    // remembered expectation.
    this.backup = this.expectation.copy();
  }

  /**
   * Apart from restoring a backup, no change touches the expectation. Deleted texts still count as
   * received, and that is how an import that revives them is noticed.
   */
  private async change(random: Random): Promise<void> {
    const { w } = this;
    const bots = [...this.read()];
    // Before the first import there is nothing to change.
    if (bots.length === 0) return;
    const [botId, { name }] = pick(random, bots);
    const skills = w.db.all<{ name: string }>('SELECT name FROM skills WHERE botId = ?', botId);
    const routines = w.db.all<{ id: string }>('SELECT id FROM routines WHERE botId = ?', botId);
    // Each entry has the words for the story, which the name of the bot follows, and the action.
    // Only one of them is run.
    const changes: [string, () => unknown][] = [
      [
        'writes instructions for',
        () => changeBot(w, botId, { instructions: `Mine ${random(99)}` }),
      ],
      ['clears the instructions of', () => changeBot(w, botId, { instructions: '' })],
      ['archives', () => changeBot(w, botId, { hidden: true })],
      ['deletes', () => deleteBot(w, botId)],
      ['makes a backup that has', () => this.makeBackup()],
    ];
    const { backup } = this;
    if (backup) {
      const restore = () => {
        restoreSnapshot(w, this.backupFolder);
        // Copied again, so that later imports leave the backup untouched and it can be restored
        // repeatedly.
        this.expectation = backup.copy();
      };
      changes.push(['restores the backup in place of', restore]);
    }
    for (const path of listTopicPaths(w, botId)) {
      const lines = findNote(w, botId, path)?.text.split('\n') ?? [];
      const at = random(lines.length);
      // Headings and empty lines are no memories, so a note may offer no change this time.
      if (!lines[at]?.startsWith('- ')) continue;
      // Without an argument the line is removed, with one it is replaced. The other lines stay as
      // they are.
      const write = (...own: string[]) =>
        changeNote(w, botId, {
          path,
          text: lines.toSpliced(at, 1, ...own).join('\n'),
          actor: 'user',
        });
      changes.push([`forgets “${lines[at]}” in`, () => write()]);
      changes.push([`corrects “${lines[at]}” in`, () => write(`- Mine ${random(99)}`)]);
    }
    if (skills.length > 0) {
      const skill = pick(random, skills).name;
      changes.push([`deletes ${skill} of`, () => deleteSkill(w, botId, skill)]);
      changes.push([`switches on ${skill} of`, () => setSkillEnabled(w, botId, skill, true)]);
    }
    if (routines.length > 0) {
      const { id } = pick(random, routines);
      // May be the same bot, in which case the routine stays where it is.
      const [other] = pick(random, bots);
      changes.push(['deletes a routine of', () => deleteRoutine(w, id)]);
      changes.push(['starts a routine of', () => changeRoutine(w, id, { isEnabled: true })]);
      changes.push(['gives away a routine of', () => changeRoutine(w, id, { botId: other })]);
    }
    const [told, change] = pick(random, changes);
    // Told before it is done, so that a change that fails is the last entry of the story.
    this.story.push(`${told} ${name} ${botId.slice(0, 4)}`);
    await change();
  }
}

/** Plays a random life. Returns its story if something was lost, doubled or revived. */
export async function findImportFault(seed: number, steps: number): Promise<string | null> {
  const random = makeRandom(seed);
  const life = new RandomImports(await TestEngine.start());
  try {
    // The seed fixes the choices, but a power cut falls after a real waiting time, so a repetition
    // can be cut at another point.
    for (let step = 0; step < steps; step += 1) await life.step(random(1e9));
    return null;
  } catch (error) {
    // Errors of the engine itself end the life in the same way as a failed comparison.
    return [...life.story, error instanceof Error ? error.stack : error].join('\n');
  } finally {
    // Runs in either case, so that neither the backup folder nor the engine is left behind.
    await life.end();
  }
}
