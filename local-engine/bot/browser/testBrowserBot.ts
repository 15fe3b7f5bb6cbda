import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { vi } from 'vitest';
import { type Pages, TestInternet, TestSite } from '../../integrations/browser/testSite';
import { TestViewer } from '../../integrations/browser/testViewer';
import { type Reply, TestModel } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';
import type { CardRecord } from '../../wire';
import { createBrowserCalls } from './testBrowserCalls';

/** One thing that the bot, a person or the user of the chat does. */
export type Step =
  | { tool: string; input: Record<string, unknown> }
  | { answer: 'allow' | 'deny' }
  | { act: (bot: TestBrowserBot) => Promise<unknown> };

const callWith = (tool: string, input: object): Step => ({ tool, input: { ...input } });
export const press = (ref: string) => callWith('click', { ref });
export const type = (ref: string, text: string) => callWith('type', { ref, text });
export const enter = (ref: string, text: string) => callWith('type', { ref, text, enter: true });
export const choose = (ref: string, option: string) => callWith('select', { ref, option });
export const pressKey = (key: string) => callWith('press', { key });
/** Fills in a form, and presses its button. */
export const fill = (fields: Record<string, string>, press: string) =>
  callWith('form', {
    fields: Object.entries(fields).map(([ref, value]) => ({ ref, value })),
    press,
  });
export const answerPage = (accept: boolean, text?: string) =>
  callWith('dialog', { accept, ...(text && { text }) });
export const go = (to: 'back' | 'forward' | 'reload') => callWith('navigate', { to });
export const read = callWith('snapshot', {});
/** Opens an address of the site that the user names in the message. */
export const open = (path: string) => callWith('open', { address: path });
/** Opens an address that only the bot has written. */
export const openOwn = (path: string) => callWith('open', { address: path, isOwn: true });
/** The user answers the card that must be waiting now. */
export const yes: Step = { answer: 'allow' };
/** Allows what the last card has asked about from now on. */
export const allowAlways: Step = {
  act: async (bot) => {
    const requestId = (await bot.findCard())?.requestId;
    const answer = { requestId, behavior: 'allow', always: true };
    await bot.tolva.call('POST', `/api/threads/${bot.threadId}/respond`, answer);
    await bot.tolva.waitUntilIdle(bot.threadId);
  },
};
export const no: Step = { answer: 'deny' };
/** A person takes control for a moment, and does nothing. */
export const personLooks: Step = { act: (bot) => bot.takeOver() };
/** The user goes on in another conversation with the same bot. */
export const beginThread: Step = { act: (bot) => bot.beginThread() };
/** Waits until the site has received this. */
export const received = (start: string): Step => ({
  act: (bot) => waitFor(() => bot.findReceived(start).length > 0, `${start} has not arrived.`),
});

/** Fails with what was missing, since a time alone says nothing. */
async function waitFor<Value>(read: () => Value | Promise<Value>, failure: string) {
  return vi.waitUntil(read, { timeout: 15_000, interval: 25 }).catch(() => {
    throw new Error(failure);
  });
}

/** What became of a request that a page wanted to send. */
export interface Outcome {
  /** The titles of the cards that the user had to answer. */
  cards: string[];
  /** What had arrived before the first answer. */
  before: string[];
  after: string[];
}

/** A bot with an engine, a model, a browser and a conversation of its own. */
export class TestBrowserBot {
  site!: TestSite;
  host = '';
  threadId = '';
  /** The window of a person who has taken over the browser. */
  private viewer: TestViewer | undefined;
  private siteCount = 0;
  private readonly callTool = createBrowserCalls(() => this.model);

  private constructor(
    public tolva: TestEngine,
    readonly model: TestModel,
    private readonly internet: TestInternet,
    readonly botId: string,
  ) {}

  static async start(): Promise<TestBrowserBot> {
    const [tolva, model, internet] = await Promise.all([
      TestEngine.start(),
      TestModel.start(),
      TestInternet.open(),
    ]);
    const egress = { localNetwork: true, proxy: internet.proxy };
    await tolva.call('PATCH', '/api/config', { browserEngine: { egress } });
    await tolva.connectModel(model, 'large');
    return new TestBrowserBot(tolva, model, internet, (await tolva.mainBot()).id);
  }

  async remove(): Promise<void> {
    this.internet.close();
    await this.tolva.remove();
    await this.model.stop();
  }

  /**
   * Begins a conversation about a site whose name the browser has never seen. The user is known
   * there if the site is on this computer. Its pages name it as `{site}`.
   */
  async visit(pages: Pages, isKnown = false): Promise<void> {
    this.siteCount += 1;
    this.host = `site${this.siteCount}.${isKnown ? 'localhost' : 'example'}`;
    this.internet.site?.close();
    const named = Object.entries(pages).map(([path, page]) => [
      path,
      typeof page === 'string' ? this.nameSite(page) : page,
    ]);
    this.site = await TestSite.open(Object.fromEntries(named));
    this.internet.site = this.site;
    await this.beginThread();
  }

  private nameSite = (text: string): string => text.replaceAll('{site}', this.host);

  /** Begins another conversation, and returns the id of the one before. */
  async beginThread(): Promise<string> {
    const { threadId } = this;
    type Made = { task: { threadId: string } };
    // With a name of its own, the conversation does not ask the model for one.
    const { body } = await this.tolva.call<Made>('POST', `/api/bots/${this.botId}/tasks`, {
      title: 'Errands',
    });
    this.threadId = body.task.threadId;
    return threadId;
  }

  async restartEngine(): Promise<void> {
    this.tolva = await this.tolva.restart();
  }

  /** A path leads to the site of the conversation. Whole addresses stay. */
  urlOf = (path: string): string => new URL(this.nameSite(path), `http://${this.host}`).href;

  /** Lets some time pass, and then runs a script in the page. */
  async pass(minutes: number, script: string): Promise<void> {
    this.tolva.engine.clock.advance(minutes * 60_000);
    await (await this.getPage()).evaluate(script);
  }

  findReceived = (start: string): string[] =>
    this.site.requests
      .map(({ method, path, body }) => `${method} ${path} ${body}`.trim())
      .filter((line) => line.startsWith(start));

  async getPage(): Promise<Page> {
    const browser = await this.tolva.engine.browsers.find(this.botId)?.open();
    if (!browser) throw new Error('The browser is closed.');
    return browser.active.page;
  }

  async findCard(): Promise<CardRecord | undefined> {
    const messages = await this.tolva.messages(this.threadId);
    const card = messages.findLast((message) => message.card?.requestId)?.card;
    return card?.answered === undefined && !card?.stopped ? card : undefined;
  }

  /** What the model has read last. */
  get lastResult(): string {
    return String(this.model.requests.at(-1)?.messages.at(-1)?.content);
  }

  async respond(behavior: 'allow' | 'deny'): Promise<void> {
    await this.endTakeover();
    const card = await waitFor(() => this.findCard(), 'Nobody was asked.');
    const body = { requestId: card?.requestId, behavior };
    await this.tolva.call('POST', `/api/threads/${this.threadId}/respond`, body);
    await this.tolva.waitUntilIdle(this.threadId);
  }

  /** Lets the bot do some steps in one turn, which a card may interrupt. */
  async work(steps: Step[], text = 'Go on'): Promise<void> {
    await this.endTakeover();
    const given = steps.flatMap((step) =>
      'tool' in step && step.tool === 'open' && !step.input.isOwn
        ? [this.urlOf(String(step.input.address))]
        : [],
    );
    this.model.replies = [...steps.map((step) => this.writeCall(step)), { text: 'Done.' }];
    await this.tolva.send([text, ...given].join(' '), { threadId: this.threadId });
    await this.tolva.waitUntilIdle(this.threadId);
  }

  /** What a call needs to know about the page is read when the model sends it. */
  writeCall(step: Step): Reply {
    const { tool, input } = step as Extract<Step, { tool: string }>;
    const { isOwn: _, address, ...fields } = input;
    const { callTool, urlOf } = this;
    return {
      get calls() {
        return callTool(tool, {
          ...fields,
          ...(address !== undefined && { address: urlOf(String(address)) }),
        }).calls;
      },
    };
  }

  async act(steps: Step[]): Promise<void> {
    let turn: Step[] = [];
    const work = async () => {
      if (turn.length > 0) await this.work(turn);
      turn = [];
    };
    for (const step of steps) {
      if ('tool' in step) {
        // The bot can only go on in a page that it has read since a person has used it.
        if (this.viewer && turn.length === 0) turn.push(read);
        turn.push(step);
      } else {
        await work();
        await ('act' in step ? step.act(this) : this.respond(step.answer));
      }
    }
    await work();
  }

  /** Waits until a request has arrived or the user is asked, and agrees to every card. */
  async settle(start: string): Promise<Outcome> {
    const wait = async () => {
      const isSettled = async () =>
        this.findReceived(start).length > 0 || (await this.findCard()) !== undefined;
      await waitFor(isSettled, `${start} has neither arrived nor been asked about.`);
      await this.sendMarker();
    };
    await wait();
    const outcome: Outcome = { cards: [], before: this.findReceived(start), after: [] };
    // A page that asks again and again must not keep the test busy for ever.
    while (outcome.cards.length < 3) {
      const card = await this.findCard();
      if (!card) break;
      outcome.cards.push(card.title.replaceAll(this.host, '{site}'));
      await this.respond('allow');
      await wait();
    }
    outcome.after = this.findReceived(start).slice(outcome.before.length);
    return outcome;
  }

  /** Whatever the page has sent before this has arrived afterwards. A dialog stops the page. */
  async sendMarker(): Promise<void> {
    const page = await this.getPage();
    let hasArrived = false;
    const note = () => {
      hasArrived = true;
    };
    void page.evaluate(() => fetch('/marker').then(() => {})).then(note, note);
    const isAsking = () =>
      this.tolva.engine.browsers.find(this.botId)?.findTab(this.threadId)?.dialog;
    const deadline = performance.now() + 10_000;
    while (!hasArrived && !isAsking() && performance.now() < deadline) await wait(20);
  }

  async takeOver(): Promise<TestViewer> {
    if (this.viewer) return this.viewer;
    this.viewer = await TestViewer.open(this.tolva, this.botId);
    await this.viewer.take();
    return this.viewer;
  }

  /** The person gives the browser back, because the bot would wait for it. */
  async endTakeover(): Promise<void> {
    await this.viewer?.act({ type: 'release' });
    this.viewer?.close();
    this.viewer = undefined;
  }
}

/** Lets several tests run at the same time, each with a bot of its own. */
export class TestBrowserBots {
  private readonly idle: TestBrowserBot[] = [];

  async use<Result>(work: (bot: TestBrowserBot) => Promise<Result>): Promise<Result> {
    const bot = this.idle.pop() ?? (await TestBrowserBot.start());
    try {
      return await work(bot);
    } finally {
      await bot.endTakeover();
      this.idle.push(bot);
    }
  }

  async remove(): Promise<void> {
    await Promise.all(this.idle.map((bot) => bot.remove()));
  }
}
