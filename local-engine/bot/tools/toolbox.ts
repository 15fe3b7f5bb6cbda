import { createPacer } from '../../base/letOthersPass';
import type { McpServer } from '../../integrations/connectors/mcpServers';
import type { Loan } from '../../sharing/loan';
import { readBranch } from '../../workspaces/threads/threadContext';
import { countTokens } from '../turn/tokens';
import type { Turn } from '../turn/turn';
import { getTurnResources } from '../turn/turnResources';
import { type BotTool, builtInTools, describeTools, type ToolDescription } from './builtInTools';
import { canUseService } from './guestAccess';
import { lentTools } from './lentTools';
import { rankTools } from './rankTools';
import { serverTools } from './serverTools';
import { findLentServices, findServices } from './services';
import { describeServiceTool, makeServiceBotTool, type ServiceTool } from './serviceTool';

const MAX_RESULTS = 8;
/** OpenAI rejects requests with more tools. */
const MAX_TOOLS = 128;

const WITHDRAWN =
  'Not done: you may not use this any more. It was switched off, removed or changed, or your permission was taken back.';

/**
 * Throws if the bot may not use a tool any more. Call it before each use: a turn can last for hours,
 * and an approval can come days after the question.
 */
export function requireReady(turn: Turn, tool: BotTool | undefined): asserts tool {
  if (!tool?.isReady(turn.w, turn)) throw new Error(WITHDRAWN);
}

interface ServiceEntry extends ToolDescription {
  service: ServiceTool;
  /** In tokens. */
  size: number;
}

function makeEntry(service: ServiceTool): ServiceEntry {
  const description = describeServiceTool(service);
  return { ...description, service, size: countTokens(JSON.stringify(description)) + 20 };
}

const sumTokens = (entries: ServiceEntry[]): number =>
  entries.reduce((total, { size }) => total + size, 0);

/**
 * The tools that a bot has in one turn: built-in ones and those of connected services. If the
 * service tools would take too much of the context window, the model gets a search tool instead
 * and activates them when needed.
 */
export class Toolbox {
  /**
   * The service tools that the model currently sees. Those that were found or called last are at
   * the end.
   */
  private activeEntries: ServiceEntry[];
  private readonly ownTools: BotTool[];

  private constructor(
    private readonly turn: Turn,
    private readonly entries: ServiceEntry[],
    private readonly maxTokens: number,
    /** A note for the model about connected services that are not available. */
    readonly note: string,
  ) {
    const ready = builtInTools.filter(
      ({ isReady, isUseful }) => isReady(turn.w, turn) && (isUseful?.(turn.w, turn) ?? true),
    );
    const atServer = serverTools(turn);
    // A bot works on one computer. The user's server comes before the computer of the bot's
    // lender.
    this.ownTools = [...ready, ...(atServer.length > 0 ? atServer : lentTools(turn))];
    this.activeEntries = entries;
    if (this.fits) return;
    this.activeEntries = [];
    this.ownTools.push(this.makeSearchTool());
  }

  static async open(turn: Turn, contextWindow: number): Promise<Toolbox> {
    const { servers, note } = await findServices(turn);
    const pace = createPacer();
    const entriesOf = async (all: McpServer[], loan?: Loan) => {
      const entries: ServiceEntry[] = [];
      for (const { name: server, tools = [] } of all) {
        for (const tool of tools) {
          await pace();
          entries.push(makeEntry({ server, tool, loan }));
        }
      }
      return entries;
    };
    const own = (await entriesOf(servers)).filter(({ service: { server, tool } }) =>
      canUseService(turn, server, tool.name),
    );
    const { services: loan } = getTurnResources(turn);
    const lent = loan ? await entriesOf(await findLentServices(turn, loan), loan) : [];
    const ownNames = new Set(own.map(({ name }) => name));
    const others = lent.filter(({ name }) => !ownNames.has(name));
    const toolbox = new Toolbox(turn, [...own, ...others], contextWindow / 10, note);
    await toolbox.restoreActive();
    return toolbox;
  }

  find(name: string): BotTool | undefined {
    const entry = this.entries.find((one) => one.name === name);
    if (entry) return makeServiceBotTool(this.turn, entry.service);
    return this.ownTools.find((one) => one.name === name);
  }

  /** Offers a tool that the model has called in the next requests too, as one of the latest. */
  keepActive(name: string): void {
    this.activate(this.entries.filter((entry) => entry.name === name));
  }

  /** Returns the tools for the next request to the model. */
  describe() {
    const called = new Set(
      readBranch(this.turn.w, this.turn.threadId).map(({ call }) => call?.name),
    );
    const own = this.ownTools.filter(
      ({ offeredAfter }) => offeredAfter === undefined || called.has(offeredAfter),
    );
    // Sorted by name: providers only cache a request up to the first difference from the previous
    // one.
    const shown = this.activeEntries.toSorted((one, other) => (one.name < other.name ? -1 : 1));
    return describeTools([...own, ...shown]);
  }

  /** The number of tokens that the active service tools take. */
  get size(): number {
    return sumTokens(this.activeEntries);
  }

  private get fits(): boolean {
    return (
      this.size <= this.maxTokens && this.ownTools.length + this.activeEntries.length <= MAX_TOOLS
    );
  }

  private makeSearchTool(): BotTool {
    const counts = new Map<string, number>();
    for (const { service } of this.entries) {
      counts.set(service.server, (counts.get(service.server) ?? 0) + 1);
    }
    const list = [...counts].map(([server, count]) => `${server} (${count})`).join(', ');
    return {
      name: 'find_tools',
      description: `Finds tools of the connected services, which you can call afterwards. Say in a few English words what you want to do, with the name of the service. Services and how many tools they have: ${list}.`,
      schema: { type: 'object', properties: { words: { type: 'string' } }, required: ['words'] },
      isReady: () => true,
      describeStep: ({ words }) => String(words ?? ''),
      run: (_, { words }) => this.search(String(words ?? '')),
    };
  }

  private search(words: string): string {
    const best = rankTools(this.entries, words).slice(0, MAX_RESULTS);
    this.activate(best);
    const lines = best
      .filter((entry) => this.activeEntries.includes(entry))
      .map(({ name, description }) => `- ${name}: ${description.split('\n')[0]?.slice(0, 200)}`);
    if (lines.length === 0) return 'No tool matches these words. Try others.';
    return `You can call these now:\n${lines.join('\n')}`;
  }

  /**
   * Activates tools, the best match first. The ones that were activated earliest are dropped if
   * there is no space.
   */
  private activate(found: ServiceEntry[]): void {
    this.activeEntries = [
      ...this.activeEntries.filter((entry) => !found.includes(entry)),
      ...found.toReversed(),
    ];
    while (this.activeEntries.length > 1 && !this.fits) this.activeEntries.shift();
  }

  /** Activates the tools again that were found or called earlier in this conversation. */
  private async restoreActive(): Promise<void> {
    if (this.activeEntries === this.entries) return;
    const pace = createPacer();
    for (const { call } of readBranch(this.turn.w, this.turn.threadId)) {
      await pace();
      if (call?.name === 'find_tools') this.search(String(call.input.words ?? ''));
      else if (call) this.keepActive(call.name);
    }
  }
}
