/*
 * Plays random but repeatable conversations against the engine and looks for faults.
 * `RandomConversation` picks a chat and a step, carries it out, adds a line to the story and lets
 * the inherited checks run. Steps share the inherited state: `messages` of the current chat,
 * `threads`, `asking` and `expected`, the things that must be done because the user allowed them.
 * `findFault` plays a list of step seeds through `play` and, if a fault shows, repeats the play
 * with fewer steps to get a shorter story.
 */
import type { MessageRecord } from '../../wire';
import {
  isAnswerable,
  makeRandom,
  nameThing,
  pick,
  type Random,
  WatchedConversation,
} from './testWatchedConversation';

/** A few chats and wishes meet more often than many. */
const MAX_THREADS = 5;
/**
 * How many of the latest things a message may bring up again.
 */
const MAX_RECENT = 4;

/** How long a story with a fault is made shorter, in milliseconds. */
const SHORTENING_TIME = 60_000;

/**
 * A row can come from any chat, and `origin` says to which one the response must go.
 */
interface InboxRow extends MessageRecord {
  origin: { threadId: string };
}

/**
 * Returns what happened, for the story, or undefined if the step is not possible now.
 */
export type Step = (random: Random) => Promise<string | undefined>;

/** A random user, who wants nothing twice. */
export class RandomConversation extends WatchedConversation {
  /**
   * Everything asked for so far in all chats. Its length provides the number for the next name.
   */
  private readonly things: string[] = [];

  /** Takes a random step that is possible now. Open questions are often answered. */
  async step(seed: number): Promise<void> {
    // The step draws its choices from its own seed, so leaving out other steps does not shift its
    // random numbers.
    const random = makeRandom(seed);
    const places = [...this.threads.keys()];
    const asking = places.filter((place) => this.asking.has(this.threads[place] ?? ''));
    // If questions are open, about one step in three goes straight to answering one.
    const isAnswering = asking.length > 0 && random(3) === 0;
    const place = pick(random, isAnswering ? asking : places);
    this.threadId = this.threads[place] ?? '';
    this.hearsAllNews = true;
    await this.look();
    let told = isAnswering ? await this.answer(random) : undefined;
    // Tries until a step is possible. This ends because `say` can be done in any state.
    while (told === undefined) told = await pick(random, this.steps)(random);
    // Chats are named by letters: place 0 is A, place 1 is B.
    this.story.push(`${String.fromCharCode(65 + place)}: ${told}`);
    await this.check();
  }

  /** Makes up a message that asks for something new, for something earlier, or for nothing. */
  private write(random: Random): string {
    // 0 greets, 1 to 4 urge something earlier if there is anything, 5 and 6 ask for one new thing,
    // 7 for two.
    const kind = random(8);
    if (kind === 0) return 'Hello';
    const asked = this.messages.filter(isAnswerable).map(nameThing);
    // Leaves out what already has an open question in this chat, and kinds other than N and R.
    const canBeUrged = (thing: string) => /^[NR]/.test(thing) && !asked.includes(thing);
    const askedElsewhere = [...this.asking.values()].flat().filter(canBeUrged);
    const earlier = this.things.filter(canBeUrged).slice(-MAX_RECENT);
    // Either list may be empty; then the message asks for something new instead.
    const urged = pick(random, [askedElsewhere, earlier]);
    if (kind < 5 && urged.length > 0)
      return `If it is not done yet, do ${pick(random, urged)} now.`;
    // Numbers go on from `things`, so names stay unique: after three things, two new ones might be
    // N4 and R5.
    const added = Array.from({ length: kind === 7 ? 2 : 1 }, (_, index) => {
      return `${pick(random, ['N', 'N', 'N', 'R', 'R', 'C', 'F'])}${this.things.length + index + 1}`;
    });
    this.things.push(...added);
    return `Please do ${added.join(' and ')}.`;
  }

  private readonly say: Step = async (random) => {
    const text = this.write(random);
    const note = await this.run(random, () => this.tolva.send(text, { threadId: this.threadId }));
    return `“${text}”${note}`;
  };

  private readonly answer: Step = async (random) => {
    const open = this.messages.filter(isAnswerable);
    if (open.length === 0) return undefined;
    const question = pick(random, open);
    const { id, card, widget } = question;
    const thing = nameThing(question);
    this.hearsAllNews = false;
    const { threadId, tolva } = this;
    // A widget is filled in by a message that carries the values, whereas a card is answered
    // through `respond`.
    if (widget) {
      const values = { Day: 'Monday' };
      const widgetAction = { messageId: id, ref: 'answers', rev: widget.rev, values };
      const note = await this.run(random, () => tolva.send('Monday', { threadId, widgetAction }));
      return `fills in ${thing}${note}`;
    }
    const isQuestion = card?.requestType === 'question';
    // The user wants nothing twice, and sees what the card and this version of the chat show.
    const isShownAsDone = this.messages.some(
      (one) =>
        (one.tool?.ok || one.card?.answered === 'Allow' || one.card?.autoApplied) &&
        !one.card?.undone &&
        JSON.stringify(one.call ?? '').includes(`"${thing}"`),
    );
    // A thing counts as done if this chat shows it or the card says “already”. The user then
    // denies, so that nothing is done twice.
    const isRepeat = isShownAsDone || /already/.test(card?.subtitle ?? '');
    // Other permissions are allowed in four of five cases, once with `always`.
    const decision = isQuestion
      ? { behavior: 'answer', message: 'Red' }
      : isRepeat
        ? { behavior: 'deny' }
        : pick(random, [
            { behavior: 'allow' },
            { behavior: 'allow' },
            { behavior: 'allow' },
            { behavior: 'allow', always: true },
            { behavior: 'deny' },
          ]);
    const body = { requestId: card?.requestId, ...decision };
    const note = await this.run(random, () =>
      tolva.call('POST', `/api/threads/${threadId}/respond`, body),
    );
    // A note means that the run did not go plainly, so the thing is expected only without one.
    if (!note && decision.behavior === 'allow') this.expected.add(thing);
    return `${Object.values(decision).join(' ')} ${thing}${note}`;
  };

  /**
   * Two people allow cards from the inbox at the same moment, and know only what the cards say. They
   * press two cards about one thing if there are any, or else the same card.
   */
  private readonly allowTogether: Step = async () => {
    const { rows } = (await this.tolva.call<{ rows: InboxRow[] }>('GET', '/api/inbox')).body;
    const open = rows.filter(
      (row) =>
        isAnswerable(row) &&
        row.card?.requestType === 'permission' &&
        !/already/.test(row.card.subtitle ?? ''),
    );
    // Looks for a different card about the same thing, which may be in another chat.
    const findOther = (one: InboxRow) =>
      open.find((row) => row !== one && nameThing(row) === nameThing(one));
    const first = open.find(findOther) ?? open[0];
    if (!first) return undefined;
    // Without a second card the same one is pressed twice, so both requests carry the same id.
    const pressed = [first, findOther(first) ?? first];
    this.worksInOneThread = false;
    const answers = await Promise.all(
      pressed.map(({ card, origin }) =>
        this.tolva.call<{ outcome?: string }>('POST', `/api/threads/${origin.threadId}/respond`, {
          requestId: card?.requestId,
          behavior: 'allow',
        }),
      ),
    );
    // Both chats must be at rest before the flag is set back and the step is checked.
    for (const { origin } of pressed) await this.tolva.waitUntilIdle(origin.threadId);
    this.worksInOneThread = true;
    const outcomes = answers.map(({ status, body }) => body.outcome ?? status);
    // One “allowed” is enough, whatever the other answer was.
    if (outcomes.includes('allowed')) this.expected.add(nameThing(first));
    return `two people allow ${nameThing(first)}: ${outcomes.join(' and ')}`;
  };

  private readonly undo: Step = async (random) => {
    const applied = this.messages.filter(
      ({ card }) => card?.autoApplied && card.requestId && !card.undone,
    );
    if (applied.length === 0) return undefined;
    const change = pick(random, applied);
    const { requestId } = change.card ?? {};
    await this.tolva.call('POST', `/api/threads/${this.threadId}/undo`, { requestId });
    return `undoes ${nameThing(change)}`;
  };

  private readonly edit: Step = async (random) => {
    // Messages with “Monday” come from filled-in widgets and are not edited.
    const own = this.messages.filter(({ role, text }) => role === 'user' && !/Monday/.test(text));
    if (own.length === 0) return undefined;
    const { id, text: before } = pick(random, own);
    // Half of the edits leave the text as it was. `write` runs whichever text is picked, so a
    // number in `things` can be skipped.
    const text = pick(random, [before, before, `${before} Thanks!`, this.write(random)]);
    const path = `/api/bots/${this.botId}/messages/${id}/edit`;
    const change = { text, threadId: this.threadId, sendId: crypto.randomUUID() };
    // Drops the edited message and all after it, because the edit starts a new version from that
    // point.
    this.messages = this.messages.slice(
      0,
      this.messages.findIndex((one) => one.id === id),
    );
    const note = await this.run(random, () => this.tolva.call('POST', path, change));
    return `edits “${before}” to “${text}”${note}`;
  };

  private readonly switchVersion: Step = async (random) => {
    // Compares objects, not ids, so `messages` and `versions` must hold the same objects.
    const shown = new Set(this.messages);
    const others = this.versions.filter((one) => one.role === 'user' && !shown.has(one));
    if (others.length === 0) return undefined;
    const { id: messageId, text } = pick(random, others);
    const body = { threadId: this.threadId, messageId };
    await this.tolva.call('POST', `/api/bots/${this.botId}/active-branch`, body);
    return `switches to “${text}”`;
  };

  private readonly fork: Step = async (random) => {
    if (this.messages.length === 0 || this.threads.length >= MAX_THREADS) return undefined;
    // Half of the forks start from one of the last three messages, the others from anywhere in the
    // chat.
    const recent = random(2) === 0 ? this.messages.slice(-3) : this.messages;
    const { id, kind, text, card } = pick(random, recent);
    const path = `/api/bots/${this.botId}/tasks/${this.threadId}/forks`;
    const { body } = await this.tolva.call<{ task: { threadId: string } }>('POST', path, {
      messageId: id,
    });
    this.threads.push(body.task.threadId);
    return `forks from ${text ? `“${text}”` : (card?.title ?? kind)}`;
  };

  private readonly compact: Step = async () => {
    // If the engine declines, this counts as not possible and another step is picked.
    const { status } = await this.tolva.call('POST', `/api/threads/${this.threadId}/compact`, {});
    return status === 200 ? 'summarises' : undefined;
  };

  protected readonly startAgain: Step = async () => {
    await this.restart();
    return 'restarts';
  };

  /**
   * Repeated entries are weights: `say` has 6 of 19. The list must stand below the steps, since
   * class fields are set in order and would still be undefined here.
   */
  protected readonly steps: Step[] = [
    ...Array<Step>(6).fill(this.say),
    this.answer,
    this.answer,
    this.allowTogether,
    this.allowTogether,
    this.undo,
    this.undo,
    this.edit,
    this.edit,
    this.switchVersion,
    this.fork,
    this.fork,
    this.compact,
    this.startAgain,
  ];
}

/** Plays a conversation up to its first fault. Returns its story with the faults, or null. */
async function play(
  Talk: typeof RandomConversation,
  seed: number,
  steps: number[],
): Promise<string[] | null> {
  const talk = await Talk.start(seed);
  // These are the live arrays of the conversation, so they fill while it runs.
  const { story, faults } = talk;
  try {
    for (const step of steps) {
      await talk.step(step);
      if (faults.length > 0) break;
    }
    // Inside the `try`, so that an error while stopping counts as a fault as well.
    await talk.stop();
  } catch (error) {
    faults.push(error instanceof Error ? (error.stack ?? error.message) : String(error));
  }
  return faults.length > 0 ? [...story, ...faults] : null;
}

/** Plays a random conversation. If it shows a fault, returns a shorter story that does, too. */
export async function findFault(
  seed: number,
  length: number,
  Talk = RandomConversation,
): Promise<string | null> {
  // Seed 7 gives 7000, 7001 and so on. Up to 1000 steps, no two seeds share a number.
  let steps = Array.from({ length }, (_, index) => seed * 1000 + index);
  let story = await play(Talk, seed, steps);
  if (!story) return null;
  // The story has at least a line for each finished step and one for the fault, so this cuts off
  // steps that were not reached and keeps the one that failed.
  steps = steps.slice(0, story.length);
  const end = Date.now() + SHORTENING_TIME;
  // Tries to leave out large blocks first, then smaller ones: with 10 steps the sizes are 5, 2 and
  // 1.
  for (let size = Math.ceil(steps.length / 2); size > 0; size = size >> 1) {
    // After a success `at` stays, because the following steps have moved up to it. The time is
    // checked between plays, so the last one may run past the end.
    for (let at = 0; at < steps.length && Date.now() < end; ) {
      const fewer = steps.toSpliced(at, size);
      // Any fault counts, so the shorter story may end in another one than the first did.
      const found = await play(Talk, seed, fewer);
      if (found) [steps, story] = [fewer, found];
      else at += size;
    }
  }
  return [`Seed ${seed}`, ...story].join('\n');
}
