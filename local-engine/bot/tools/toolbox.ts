import { readBranch } from '../../homes/threads/history';
import type { Server } from '../../reach/connectors/servers';
import { type Loan, withinOf } from '../../sharing/loan';
import { meansOf } from '../turn/means';
import { countTokens } from '../turn/tokens';
import type { Turn } from '../turn/turn';
import { isOpenService, isOpenTool } from './guestHome';
import { lentTools } from './lentTools';
import { rankTools } from './rankTools';
import { serverTools } from './serverTools';
import { findLentServices, findServices } from './services';
import { asBotTool, describeService, type ServiceTool } from './serviceTool';
import { type BotTool, describeTools, ownTools, type ToolWords } from './tools';

const FINDS = 8;
/** OpenAI refuses a request with more. */
const MOST_TOOLS = 128;

/** Of its own tools a bot keeps those of which the people there see what comes of it. A routine is none:
 * nobody there could find it again. */
const toolsWithin = {
  room: ['memory_read', 'propose_team_memory'],
  demo: [] as string[],
};

interface Entry extends ToolWords {
  service: ServiceTool;
  /** How much of a model's window it takes. */
  size: number;
}

function entryOf(service: ServiceTool): Entry {
  const words = describeService(service);
  return { ...words, service, size: countTokens(JSON.stringify(words)) + 20 };
}

const sum = (entries: Entry[]): number => entries.reduce((total, { size }) => total + size, 0);

/** The tools that a bot has in one turn: its own, and those of the connected services. When these
 * would take too much of the model's window, they are found when they are needed. */
export class Toolbox {
  /** Those that the model sees; found ones with the latest last. */
  private shown: Entry[];
  private readonly own: BotTool[];

  private constructor(
    private readonly turn: Turn,
    private readonly entries: Entry[],
    private readonly room: number,
    /** What the bot should know of services that are silent. */
    readonly note: string,
  ) {
    const within = withinOf(turn);
    const ready = ownTools.filter(
      ({ name, isReady }) =>
        (within ? toolsWithin[within].includes(name) : isOpenTool(turn, name)) &&
        (isReady?.(turn.w, turn) ?? true),
    );
    const atServer = serverTools(turn);
    // A bot works at one computer: at that of its user, if it has a place there.
    this.own = [...ready, ...(atServer.length > 0 ? atServer : lentTools(turn))];
    this.shown = entries;
    if (this.fits) return;
    this.shown = [];
    this.own.push(this.makeFinder());
    this.remember();
  }

  static async open(turn: Turn, contextWindow: number): Promise<Toolbox> {
    const { servers, note } = await findServices(turn);
    const entriesOf = (all: Server[], loan?: Loan) =>
      all.flatMap(({ name: server, tools = [] }) =>
        tools.map((tool) => entryOf({ server, tool, loan })),
      );
    const own = entriesOf(servers).filter(({ service: { server, tool } }) =>
      isOpenService(turn, server, tool.name),
    );
    const { services: loan } = meansOf(turn);
    const lent = loan ? entriesOf(await findLentServices(turn, loan), loan) : [];
    const others = lent.filter(({ name }) => !own.some((one) => one.name === name));
    return new Toolbox(turn, [...own, ...others], contextWindow / 10, note);
  }

  find(name: string): BotTool | undefined {
    const entry = this.entries.find((one) => one.name === name);
    if (entry) return asBotTool(this.turn, entry.service);
    return this.own.find((one) => one.name === name);
  }

  /** The tools as the model is told of them in its next request. */
  describe() {
    const called = new Set(
      readBranch(this.turn.w, this.turn.threadId).map(({ call }) => call?.name),
    );
    const own = this.own.filter(({ after }) => after === undefined || called.has(after));
    // In one order, whichever was found last: makers know a request again only from its beginning.
    const shown = this.shown.toSorted((one, other) => (one.name < other.name ? -1 : 1));
    return describeTools([...own, ...shown]);
  }

  /** How much of the model's window the tools of the services take. */
  get size(): number {
    return sum(this.shown);
  }

  private get fits(): boolean {
    return this.size <= this.room && this.own.length + this.shown.length <= MOST_TOOLS;
  }

  private makeFinder(): BotTool {
    const counts = new Map<string, number>();
    for (const { service } of this.entries) {
      counts.set(service.server, (counts.get(service.server) ?? 0) + 1);
    }
    const list = [...counts].map(([server, count]) => `${server} (${count})`).join(', ');
    return {
      name: 'find_tools',
      description: `Finds tools of the connected services, which you can call afterwards. Say in a few English words what you want to do, with the name of the service. Services and how many tools they have: ${list}.`,
      schema: { type: 'object', properties: { words: { type: 'string' } }, required: ['words'] },
      detail: ({ words }) => String(words ?? ''),
      work: (_, { words }) => this.search(String(words ?? '')),
    };
  }

  private search(words: string): string {
    const best = rankTools(this.entries, words).slice(0, FINDS);
    this.show(best);
    const lines = best
      .filter((entry) => this.shown.includes(entry))
      .map(({ name, description }) => `- ${name}: ${description.split('\n')[0]?.slice(0, 200)}`);
    if (lines.length === 0) return 'Nothing fits these words. Try others.';
    return `You can call these now:\n${lines.join('\n')}`;
  }

  /** Takes tools into the list, the best first; what was found long ago leaves it for them. */
  private show(found: Entry[]): void {
    this.shown = [...this.shown.filter((entry) => !found.includes(entry)), ...found.toReversed()];
    while (this.shown.length > 1 && !this.fits) this.shown.shift();
  }

  /** Finds again what was found or called before in this conversation. */
  private remember(): void {
    for (const { call } of readBranch(this.turn.w, this.turn.threadId)) {
      if (call?.name === 'find_tools') this.search(String(call.input.words ?? ''));
      else if (call) this.show(this.entries.filter(({ name }) => name === call.name));
    }
  }
}
