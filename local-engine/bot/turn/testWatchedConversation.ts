import { NotesService } from '../../integrations/connectors/testing/notesService';
import { type ModelRequest, type Reply, TestModel } from '../../integrations/models/testModel';
import { type ProviderRules, providerRules } from '../../integrations/models/testProviderRules';
import { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';
import { isSummaryRequest, readText, readWishes, replySensibly } from './testSensibleModel';

export type Random = (limit: number) => number;

/** Returns a function for random numbers below a limit. The same seed gives the same numbers. */
export function makeRandom(seed: number): Random {
  let state = seed;
  return (limit) => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return Math.floor((((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32) * limit);
  };
}

export const pick = <Item>(random: Random, items: Item[]): Item =>
  items[random(items.length)] as Item;

interface Maker {
  rules: ProviderRules;
  model: { id: string; context_length?: number };
  /** The settings and the connection of a maker with a protocol of its own. */
  own?: { group: string; instanceId: string };
}

const makers: Maker[] = [
  { rules: providerRules.plain, model: { id: 'large', context_length: 64_000 } },
  // Its conversations are soon summarized.
  {
    rules: { ...providerRules.local, window: 8000 },
    model: { id: 'small', context_length: 8000 },
  },
  {
    rules: providerRules.openai,
    model: { id: 'gpt-6.1-sol' },
    own: { group: 'openai', instanceId: 'openai' },
  },
  {
    rules: providerRules.anthropic,
    model: { id: 'claude-sonnet-6' },
    own: { group: 'anthropic', instanceId: 'claudeApi' },
  },
  {
    rules: providerRules.mistral,
    model: { id: 'mistral-medium-latest' },
    own: { group: 'mistral', instanceId: 'mistral' },
  },
];

/** Writes a request out so that an earlier one is its beginning, also if a message was continued. */
const writeOut = ({ messages }: ModelRequest): string =>
  messages
    .filter(({ role }) => role !== 'system')
    .flatMap(({ role, content, tool_calls: calls = [], tool_call_id: id = '' }) => [
      `<${role} ${id}>`,
      readText(content),
      ...calls.map((call) => JSON.stringify(call)),
    ])
    .join('\n');

export const isAnswerable = ({ card, widget }: MessageRecord): boolean =>
  widget
    ? !widget.settled
    : Boolean(card?.options && card.requestId && !card.answered && !card.autoApplied);

/** Returns the name of the thing that a card is about. */
export const nameThing = ({ call, card, widget }: MessageRecord): string =>
  /\b[NRCF]\d+\b/.exec(JSON.stringify([call, card, widget]))?.[0] ?? '';

/** Holds up the model or the service until something else has happened. */
class Gate {
  isReached = false;
  open = () => {};
  private reach = () => {};
  readonly reached = new Promise<void>((resolve) => {
    this.reach = resolve;
  });
  private readonly opened = new Promise<void>((resolve) => {
    this.open = resolve;
  });

  wait(): Promise<void> {
    this.isReached = true;
    this.reach();
    return this.opened;
  }
}

/** A request that the model has got, and the last message of its turn once that has ended. */
interface SentRequest {
  text: string;
  leafId?: string | undefined;
}

/**
 * Conversations with a model that believes what it reads. After each step it looks for refused
 * requests, for changes in what was sent before, and for things that were done twice.
 */
export class WatchedConversation {
  readonly story: string[] = [];
  readonly faults: string[] = [];
  /** The chat and its copies. */
  protected readonly threads: string[];
  /** The thread of the current step. */
  protected threadId = '';
  /** The messages of its visible version, and of all versions. */
  protected messages: MessageRecord[] = [];
  protected versions: MessageRecord[] = [];
  /** What is still asked in the visible version of each thread, if anything is. */
  protected readonly asking = new Map<string, string[]>();
  /** What must be done at the end of the step: the model reads so, or the user has allowed it. */
  protected readonly expected = new Set<string>();
  /** After a decision, the model reads other news only with the next message of the user. */
  protected hearsAllNews = true;
  /** While several threads work, nobody knows to which of them a request belongs. */
  protected worksInOneThread = true;
  private done: string[] = [];
  /** Things whose call was cut off. Nobody knows whether they are done. */
  private readonly unclear = new Set<string>();
  private readonly sent = new Map<string, SentRequest[]>();
  private modelGate: Gate | null = null;
  private serviceGate: Gate | null = null;

  constructor(
    protected tolva: TestEngine,
    protected readonly model: TestModel,
    private readonly service: NotesService,
    protected readonly botId: string,
    mainThreadId: string,
  ) {
    this.threads = [mainThreadId];
    model.createReply = (request) => this.reply(request);
    Object.defineProperty(service.notes, 'isSlow', { get: () => this.serviceGate?.wait() });
  }

  static async start<Talk extends WatchedConversation>(
    this: new (
      ...parts: ConstructorParameters<typeof WatchedConversation>
    ) => Talk,
    seed: number,
  ): Promise<Talk> {
    const [model, service] = await Promise.all([TestModel.start(), NotesService.start()]);
    const tolva = await TestEngine.start({ testProviderUrl: model.url });
    const { id, threadId } = await tolva.mainBot();
    const talk = new this(tolva, model, service, id, threadId);
    await talk.setUp(makeRandom(seed));
    return talk;
  }

  async stop(): Promise<void> {
    await this.tolva.remove();
    await Promise.all([this.model.stop(), this.service.stop()]);
  }

  private async setUp(random: Random): Promise<void> {
    const { tolva, model, service, botId } = this;
    const maker = pick(random, makers);
    Object.assign(model, { rules: maker.rules, models: [maker.model] });
    const [key, name] = ['sesame-1234', maker.model.id];
    if (maker.own) {
      const { group, instanceId } = maker.own;
      await tolva.call('PUT', '/api/config', { [group]: { key } });
      const modelSelection = { instanceId, model: name };
      await tolva.call('PATCH', `/api/bots/${botId}`, { modelSelection });
    } else await tolva.connectModel({ url: model.url, key }, name);
    await tolva.call('POST', '/api/mcp/servers', { name: 'notes', type: 'http', url: service.url });
    await tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: true });
    const approvalMode = pick(random, ['ask', 'ask', 'ask', 'full']);
    if (approvalMode === 'full') await tolva.call('PATCH', `/api/bots/${botId}`, { approvalMode });
    const isAllowed = random(2) === 0;
    if (isAllowed)
      await tolva.call('POST', `/api/bots/${botId}/always-allow`, { allowKey: 'trigger:create' });
    this.story.push(`${name}, ${approvalMode}${isAllowed ? ', reminders allowed' : ''}`);
  }

  /** Reads the thread with all its versions, and finds the visible one. */
  protected async look(): Promise<void> {
    const path = `/api/threads/${this.threadId}/messages?limit=500`;
    const { body } = await this.tolva.call<{ messages: MessageRecord[]; activeLeafId: string }>(
      'GET',
      path,
    );
    this.versions = body.messages;
    const byId = new Map<string | null, MessageRecord>(body.messages.map((one) => [one.id, one]));
    this.messages = [];
    for (let one = byId.get(body.activeLeafId); one; one = byId.get(one.parentId))
      this.messages.unshift(one);
  }

  protected async check(): Promise<void> {
    await this.look();
    const asked = this.messages.filter(isAnswerable).map(nameThing);
    if (asked.length > 0) this.asking.set(this.threadId, asked);
    else this.asking.delete(this.threadId);
    const leafId = this.messages.at(-1)?.id;
    for (const request of this.sent.get(this.threadId) ?? []) request.leafId ??= leafId;

    const { body } = await this.tolva.call<{ routines: { name: string }[] }>(
      'GET',
      '/api/routines',
    );
    this.done = [...this.service.notes, ...body.routines.map(({ name }) => name)];
    const isClear = (thing: string) => !this.unclear.has(thing);
    const twice = this.done.filter((thing, index) => this.done.indexOf(thing) !== index);
    const missing = [...this.expected].filter((thing) => !this.done.includes(thing));
    this.expected.clear();
    const begun = this.tolva.engine.db.all<{ record: string }>(
      `SELECT record FROM deeds JOIN messages ON messages.id = messageId WHERE what = 'begun'`,
    );
    this.faults.push(
      ...begun.map(({ record }) => `nothing works, but this has not ended: ${record}`),
      ...twice.filter(isClear).map((thing) => `${thing} was done twice`),
      ...missing
        .filter(isClear)
        .map((thing) => `${thing} is not done, although it was allowed or the model reads so`),
      ...this.model.faults.splice(0).map((fault) => `refused: ${fault}`),
      ...this.messages.flatMap(({ text }) => (/went wrong inside/.test(text) ? text : [])),
    );
  }

  private reply(request: ModelRequest): Reply {
    const reply = replySensibly(request);
    if (isSummaryRequest(request)) this.sent.delete(this.threadId);
    // Only answers are streamed, not titles.
    else if (request.stream && this.worksInOneThread) {
      const text = writeOut(request);
      this.compare(text);
      if (this.hearsAllNews && !text.includes('earlier ones are not listed')) {
        const { wanted, believed } = readWishes(request);
        for (const thing of believed) this.expected.add(thing);
        for (const thing of wanted)
          if (this.done.includes(thing) && !this.unclear.has(thing))
            this.faults.push(`the model does not read that ${thing} is done`);
      }
      if (this.modelGate && !this.modelGate.isReached) reply.after = this.modelGate.wait();
    }
    return reply;
  }

  /** What was sent once in this version of the conversation must be sent again unchanged. */
  private compare(text: string): void {
    const sent = this.sent.get(this.threadId) ?? [];
    const shown = new Set(this.messages.map(({ id }) => id));
    const before = sent.findLast(({ leafId }) => leafId === undefined || shown.has(leafId));
    if (before && !text.startsWith(before.text)) {
      let at = 0;
      while (text[at] === before.text[at]) at += 1;
      const show = (one: string) => one.slice(Math.max(0, at - 80), at + 200);
      this.faults.push(`what was sent has changed:\n${show(before.text)}\nis now:\n${show(text)}`);
    }
    this.sent.set(this.threadId, [...sent, { text }]);
  }

  /** Starts a turn and waits for its end. Returns what came in between, if anything did. */
  protected async run(random: Random, start: () => Promise<unknown>): Promise<string> {
    const place = pick(random, ['', '', '', '', '', '', '', '', 'model', 'call', 'call', 'call']);
    const gate = place ? new Gate() : null;
    if (place === 'model') this.modelGate = gate;
    else this.serviceGate = gate;
    await start();
    const ended = this.tolva.waitUntilIdle(this.threadId);
    await Promise.race([gate?.reached ?? ended, ended]);
    [this.modelGate, this.serviceGate] = [null, null];
    if (!gate?.isReached) return '';

    const noteCount = this.service.notes.length;
    const what = pick(random, ['stop', 'restart', 'write']);
    const { threadId } = this;
    if (what === 'stop')
      await this.tolva.call('POST', `/api/bots/${this.botId}/interrupt`, { threadId });
    else if (what === 'restart') await this.restart();
    else await this.tolva.send('Hello?', { threadId });
    gate.open();
    if (what !== 'write') {
      // The service finishes the call that was cut off.
      await new Promise((resolve) => setTimeout(resolve, 20));
      for (const thing of this.service.notes.slice(noteCount)) this.unclear.add(thing);
    }
    await this.tolva.waitUntilIdle(threadId);
    return ` (${what} during the ${place === 'model' ? 'answer' : 'call'})`;
  }

  protected async restart(): Promise<void> {
    const { folder } = this.tolva;
    await this.tolva.stop();
    this.tolva = await TestEngine.start({ dataFolder: folder, testProviderUrl: this.model.url });
  }
}
