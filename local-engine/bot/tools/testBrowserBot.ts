import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { vi } from 'vitest';
import { TestSite } from '../../integrations/browser/testSite';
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
/** Closes the tab that the bot has read last. */
export const closeTab = callWith('tabs', { close: true });
export const open = (address: string) => callWith('open', { address });
/** The user answers the card that must be waiting now. */
export const yes: Step = { answer: 'allow' };
export const no: Step = { answer: 'deny' };
export const personPresses = (text: string): Step => ({ act: (bot) => bot.pressAsPerson(text) });
export const personDrags = (text: string, target: string): Step => ({
  act: (bot) => bot.dragAsPerson(text, target),
});
export const personTypes = (field: string, text: string): Step => ({
  act: (bot) => bot.pressAsPerson(field, text),
});
/** Looks only at what the site receives from now on. */
export const forget: Step = {
  act: async ({ site }) => {
    site.requests.length = 0;
  },
};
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
  threadId = '';
  /** The window of a person who has taken over the browser. */
  private viewer: TestViewer | undefined;
  private host = '';
  private siteCount = 0;
  private readonly callTool = createBrowserCalls(() => this.model);

  private constructor(
    public tolva: TestEngine,
    readonly model: TestModel,
    readonly botId: string,
  ) {}

  static async start(): Promise<TestBrowserBot> {
    const [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
    await tolva.call('PATCH', '/api/config', { browserEngine: { egress: { localNetwork: true } } });
    await tolva.connectModel(model, 'large');
    return new TestBrowserBot(tolva, model, (await tolva.mainBot()).id);
  }

  async remove(): Promise<void> {
    this.site?.close();
    await this.tolva.remove();
    await this.model.stop();
  }

  /** Begins a conversation about a site whose name the browser has never seen. */
  async visit(pages: Parameters<typeof TestSite.open>[0]): Promise<void> {
    this.site?.close();
    this.site = await TestSite.open(pages);
    this.siteCount += 1;
    this.host = `site${this.siteCount}.localhost`;
    await this.beginThread();
  }

  /** Begins another conversation, and returns the id of the one before. */
  async beginThread(): Promise<string> {
    const { threadId } = this;
    type Made = { task: { threadId: string } };
    const { body } = await this.tolva.call<Made>('POST', `/api/bots/${this.botId}/tasks`);
    this.threadId = body.task.threadId;
    return threadId;
  }

  async restartEngine(): Promise<void> {
    this.tolva = await this.tolva.restart();
  }

  urlOf = (path: string): string => this.site.urlOf(path).replace('127.0.0.1', this.host);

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
    this.model.replies = [...steps.map((step) => this.writeCall(step)), { text: 'Done.' }];
    await this.tolva.send(text, { threadId: this.threadId });
    await this.tolva.waitUntilIdle(this.threadId);
  }

  /** What a call needs to know about the page is read when the model sends it. */
  writeCall(step: Step): Reply {
    const { tool, input } = step as Extract<Step, { tool: string }>;
    const { address } = input;
    const isPath = typeof address === 'string' && address.startsWith('/');
    const findTab = () => this.tolva.engine.browsers.find(this.botId)?.findSeenTab(this.threadId);
    const { callTool, urlOf } = this;
    return {
      get calls() {
        const changes = {
          ...(isPath && { address: urlOf(address) }),
          ...(tool === 'tabs' && { tab: findTab()?.id }),
        };
        return callTool(tool, { ...input, ...changes }).calls;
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
        if (this.viewer && turn.length === 0) turn.push(callWith('snapshot', {}));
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
      outcome.cards.push(card.title);
      await this.respond('allow');
      await wait();
    }
    outcome.after = this.findReceived(start).slice(outcome.before.length);
    return outcome;
  }

  /**
   * Whatever the page has sent before this, and was not held, has arrived afterwards. A page stands
   * still while the request for its next address is held, so it is not waited for.
   */
  async sendMarker(): Promise<void> {
    const page = await this.getPage();
    const marker = page.evaluate(() => fetch('/marker').then(() => {})).catch(() => {});
    await Promise.race([marker, wait(500)]);
  }

  async pressAsPerson(name: string, text = ''): Promise<void> {
    const { x, y } = await this.findPlace(name);
    const viewer = await this.takeOver();
    await viewer.click(x, y);
    for (const letter of text)
      await viewer.act({ type: 'input_keyboard', eventType: 'char', text: letter });
  }

  async dragAsPerson(name: string, target: string): Promise<void> {
    const [from, to] = [await this.findPlace(name), await this.findPlace(target)];
    const button = { type: 'input_mouse', button: 'left', clickCount: 1 };
    const events = [
      { ...button, ...from, eventType: 'mousePressed' },
      { ...button, ...to, eventType: 'mouseMoved' },
      { ...button, ...to, eventType: 'mouseReleased' },
    ];
    await (await this.takeOver()).act({ type: 'input_batch', events });
  }

  private async takeOver(): Promise<TestViewer> {
    if (this.viewer) return this.viewer;
    this.viewer = await TestViewer.open(this.tolva, this.botId);
    await this.viewer.take();
    return this.viewer;
  }

  private async findPlace(name: string): Promise<{ x: number; y: number }> {
    const page = await this.getPage();
    const target = page.getByLabel(name, { exact: true }).or(page.getByText(name, { exact: true }));
    const box = await target.first().boundingBox();
    if (!box) throw new Error(`The page does not show “${name}”.`);
    return { x: box.x + 5, y: box.y + 5 };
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

  async use(work: (bot: TestBrowserBot) => Promise<void>): Promise<void> {
    const bot = this.idle.pop() ?? (await TestBrowserBot.start());
    try {
      await work(bot);
    } finally {
      await bot.endTakeover();
      this.idle.push(bot);
    }
  }

  async remove(): Promise<void> {
    await Promise.all(this.idle.map((bot) => bot.remove()));
  }
}
