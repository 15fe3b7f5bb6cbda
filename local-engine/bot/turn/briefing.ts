import type { ModelMessage, SystemModelMessage, TextPart, ToolSet } from 'ai';
import type { Workspace } from '../../context';
import { filesOfThread } from '../../homes/threads/attachments';
import { readContext } from '../../homes/threads/history';
import type { ModelSelection } from '../../wire';
import { sumUpOldest } from './compact';
import { countMessages } from './countMessage';
import { instructionsFor } from './instructions';
import { asParts, joinTurns, note } from './joinTurns';
import {
  keepMeasured,
  learnScale,
  type Measured,
  noteRefusal,
  readLimits,
  readWish,
  type TakesThoughts,
} from './measured';
import { recall } from './recall';
import type { Eyes } from './showFile';
import { type Reader, type Shown, showBranch } from './showHistory';
import { thinkerOf } from './thoughts';
import { countTokens } from './tokens';
import type { Turn } from './turn';
import { keepResultsWithin } from './withinRoom';

/** What is in the request beside the conversation. */
export interface Beside {
  tools: ToolSet;
  /** What the bot should know of services that are silent. */
  silent: string;
  /** What holds only for this moment. */
  notes: string[];
  eyes: Eyes;
}

interface Brief {
  system: SystemModelMessage;
  messages: ModelMessage[];
}

interface Asked {
  /** Whose server it is. */
  home: Workspace;
  choice: ModelSelection;
  /** What is known of the model by its answers. */
  measured: Measured;
  contextWindow: number;
  /** Asks the model for a summary. */
  ask: (prompt: string) => Promise<string>;
}

/** The rest of the window is for the answer. */
const SHARE = 0.75;
const LEAST = 1000;
/** So much more than its room a conversation may take before steps leave it without a summary. */
const TIGHT = 1.2;
/** After so many further messages a summary that failed is tried again. */
const TRY_AGAIN = 20;

const cached = { anthropic: { cacheControl: { type: 'ephemeral' } } };

/** Some makers remember a request only up to a mark. It belongs to a part, since more may join the
 * message. */
function markEnd(messages: ModelMessage[]): ModelMessage[] {
  const last = messages.at(-1);
  const parts = asParts(last?.content ?? []);
  const end = parts.at(-1) as TextPart | undefined;
  if (!last || !end) return messages;
  const marked = { ...end, providerOptions: { ...end.providerOptions, ...cached } };
  const content = [...parts.slice(0, -1), marked];
  return [...messages.slice(0, -1), { ...last, content } as ModelMessage];
}

/** What one model is told with each request of an answer. */
export class Briefing {
  private readonly model: string;
  private readonly measured: Measured;
  private window: number;
  /** How much smaller the conversation must be than its room, because its server has refused it. */
  private shrunk = 1;
  private size = 0;
  private failedAt: number | null = null;
  private thoughts: TakesThoughts;
  private readonly triedThoughts: Set<TakesThoughts>;

  constructor(
    private readonly turn: Turn,
    private readonly asked: Asked,
  ) {
    this.model = thinkerOf(asked.choice);
    this.measured = asked.measured;
    this.thoughts = this.measured.thoughts ?? 'some';
    this.triedThoughts = new Set([this.thoughts]);
    const { contextWindow } = asked;
    this.window = Math.min(contextWindow, this.measured.window ?? contextWindow);
  }

  async write({ tools, silent, notes, eyes }: Beside): Promise<Brief> {
    const { turn, window } = this;
    const { memory, news } = recall(turn, window);
    const system = [instructionsFor(turn, memory), silent].filter(Boolean).join('\n\n');
    const tail = notes.filter(Boolean).map(note);
    const fixed = countTokens(system) + countTokens(JSON.stringify(tools));
    const reads = (window * SHARE * this.shrunk) / this.measured.scale;
    const room = Math.max(reads - fixed, LEAST);
    const reader = {
      botId: turn.botId,
      eyes,
      window: window * this.shrunk,
      model: this.model,
      // A server that knows no tools knows no calls either.
      thoughts: Object.keys(tools).length > 0 ? this.thoughts : 'words',
    } as const;
    const all = await this.tell(reader, { room, reads }, news);
    const told = countMessages(all) > room * TIGHT ? keepResultsWithin(all, room) : all;
    this.size = fixed + countMessages([...told, ...tail]);
    return {
      system: { role: 'system', content: system, providerOptions: cached },
      messages: joinTurns([...markEnd(joinTurns(told)), ...tail]),
    };
  }

  /** Learns from what the server has counted. */
  hear(inputTokens: number | undefined): void {
    if (inputTokens) learnScale(this.measured, this.size, inputTokens);
    keepMeasured(this.asked.home, this.asked.choice, this.measured);
  }

  /** After a refusal because of its length: whether the next request is smaller. */
  async makeSmaller(reason: string, beside: Beside): Promise<boolean> {
    const before = this.size;
    const { most, sent } = readLimits(reason);
    if (sent) learnScale(this.measured, before, sent);
    if (most) noteRefusal(this.measured, { window: most }, this.turn.w.clock.now());
    this.window = Math.min(this.window, most ?? this.window);
    this.shrunk /= 2;
    await this.write(beside);
    return this.size < before * 0.95;
  }

  /** Some servers refuse the thoughts of their own models, others every call without one, as those are
   * that another model has made. Gives whether the next request is another one. */
  heedThoughts(reason: string): boolean {
    if (this.thoughts === 'words') return false;
    const wish = readWish(reason);
    this.thoughts = this.triedThoughts.has(wish) ? 'words' : wish;
    this.triedThoughts.add(wish);
    // What is wrong with one conversation says nothing about others.
    if (this.thoughts !== 'words') {
      noteRefusal(this.measured, { thoughts: wish }, this.turn.w.clock.now());
    }
    return true;
  }

  private async tell(
    reader: Reader,
    size: { room: number; reads: number },
    news: Map<string, string>,
  ): Promise<ModelMessage[]> {
    const { w, threadId } = this.turn;
    const [head, shown] = await this.read(reader);
    for (const { message, said } of shown) {
      const fresh = news.get(message.id);
      if (fresh) said.unshift(note(`New in your notes:\n${fresh}`));
    }
    const said = shown.flatMap((one) => one.said);
    const room = Math.max(size.room - countMessages(head), size.room / 3);
    const isTired = this.failedAt !== null && shown.length < this.failedAt + TRY_AGAIN;
    if (countMessages(said) > room && !isTired) {
      const ask = (prompt: string) => this.ask(prompt, shown.length);
      const isShorter = await sumUpOldest(w, threadId, shown, { ...size, room, ask });
      if (isShorter) return this.tell(reader, size, news);
    }
    return [...head, ...said];
  }

  private async ask(prompt: string, length: number): Promise<string> {
    try {
      const summary = await this.asked.ask(prompt);
      this.failedAt = summary.trim() ? null : length;
      return summary;
    } catch {
      this.turn.signal.throwIfAborted();
      this.failedAt = length;
      return '';
    }
  }

  /** What was summed up, what the user still waits for from that time, and all that came after it. */
  private async read(reader: Reader): Promise<[head: ModelMessage[], shown: Shown[]]> {
    const { w, threadId } = this.turn;
    const { branch: said, from, summary, open } = readContext(w, threadId);
    const branch = w.upstairs.heardBy(this.turn, said);
    const files = from ? filesOfThread(w, threadId, from) : [];
    const names = [...new Set(files.map(({ name }) => name))].join(', ');
    const head = [
      summary && note(`What was said before in this conversation:\n${summary}`),
      names && note(`Files from that time, which read_file opens: ${names}`),
      ...(await showBranch(w, threadId, w.upstairs.heardBy(this.turn, open), reader)).flatMap(
        ({ said }) => said,
      ),
    ];
    return [head.filter((one) => one !== ''), await showBranch(w, threadId, branch, reader)];
  }
}
