import type { ModelMessage, SystemModelMessage, TextPart, ToolSet } from 'ai';
import { createPacer, letOthersPass } from '../../base/letOthersPass';
import type { Workspace } from '../../context';
import type { MessageRecord, ModelSelection } from '../../wire';
import { listThreadFiles } from '../../workspaces/threads/attachments';
import { readThreadContext } from '../../workspaces/threads/threadContext';
import { summarizeOldest } from './compactConversation';
import type { SupportedInputs } from './formatFile';
import {
  type LearnedLimits,
  learnTokenScale,
  parseReasoningMode,
  parseTokenLimits,
  type ReasoningMode,
  recordRefusal,
  saveLearnedLimits,
} from './learnedLimits';
import { getParts, mergeMessages } from './mergeMessages';
import { countAllTokens } from './messageTokens';
import { buildHistory, type HistoryEntry, type HistoryReader } from './modelHistory';
import { makeNewsMessage } from './news';
import { makeNote, wrapInTag } from './notes';
import { getReasoningKey } from './reasoning';
import { type RecalledMemory, recallMemory } from './recallMemory';
import { findFilesOverLimit, MAX_FILE_BYTES } from './sentFiles';
import { buildSystemPrompt } from './systemPrompt';
import { countTokens } from './tokens';
import { trimToolResults } from './trimToolResults';
import type { Turn } from './turn';

/** The parts of a request other than the conversation. */
export interface PromptExtras {
  tools: ToolSet;
  /** A note for the model about connected services that are not available. */
  unavailableServices: string;
  /** Notes that apply to this request only. */
  notes: string[];
  inputs: SupportedInputs;
}

interface Prompt {
  system: SystemModelMessage;
  messages: ModelMessage[];
}

interface PromptModel {
  /** The workspace that has connected the model. */
  workspace: Workspace;
  choice: ModelSelection;
  /** The same model under the ids of the turn's workspace. */
  selection: ModelSelection;
  /** What earlier responses have shown about the model. */
  limits: LearnedLimits;
  contextWindow: number;
  /** Asks the model to write a summary. */
  ask: (prompt: string) => Promise<string>;
}

/** The share of the context window for the prompt. The rest is for the answer. */
const PROMPT_SHARE = 0.75;
const MIN_TOKENS = 1000;
/**
 * How far a conversation may exceed its limit before tool results are removed without a summary.
 */
const TOLERANCE = 1.2;
/** The number of further messages after which a failed summary is tried again. */
const RETRY_AFTER = 20;

const cacheOptions = { anthropic: { cacheControl: { type: 'ephemeral' } } };

/**
 * Marks the end of the part that the provider should cache. The mark belongs to a content part,
 * because more parts may be added to the message.
 */
function markCacheEnd(messages: ModelMessage[]): ModelMessage[] {
  const last = messages.at(-1);
  const parts = getParts(last?.content ?? []);
  const end = parts.at(-1) as TextPart | undefined;
  if (!last || !end) return messages;
  const marked = { ...end, providerOptions: { ...end.providerOptions, ...cacheOptions } };
  const content = [...parts.slice(0, -1), marked];
  return [...messages.slice(0, -1), { ...last, content } as ModelMessage];
}

/** Builds the prompts for all requests of one turn to one model. */
export class PromptBuilder {
  private readonly model: string;
  private readonly limits: LearnedLimits;
  private window: number;
  /** Less than 1 after the server has rejected the conversation as too long. */
  private shrinkFactor = 1;
  private size = 0;
  private failedAt: number | null = null;
  private thoughts: ReasoningMode;
  private readonly triedThoughts: Set<ReasoningMode>;

  constructor(
    private readonly turn: Turn,
    private readonly target: PromptModel,
  ) {
    this.model = getReasoningKey(target.choice);
    this.limits = target.limits;
    this.thoughts = this.limits.thoughts ?? 'some';
    this.triedThoughts = new Set([this.thoughts]);
    const { contextWindow } = target;
    this.window = Math.min(contextWindow, this.limits.window ?? contextWindow);
  }

  async build({ tools, unavailableServices, notes, inputs }: PromptExtras): Promise<Prompt> {
    const { turn, window } = this;
    const pace = createPacer();
    const { memory, addedNotes } = recallMemory(turn, window);
    await pace();
    const system = [buildSystemPrompt(turn, memory, this.target.selection), unavailableServices]
      .filter(Boolean)
      .join('\n\n');
    const tail = notes.filter(Boolean).map((note) => makeNote(note));
    const fixed = countTokens(system) + countTokens(JSON.stringify(tools));
    const inputLimit = (window * PROMPT_SHARE * this.shrinkFactor) / this.limits.scale;
    const maxTokens = Math.max(inputLimit - fixed, MIN_TOKENS);
    const reader = {
      botId: turn.botId,
      inputs,
      window: window * this.shrinkFactor,
      model: this.model,
      // Without tools in the request, earlier tool calls are sent as text, because such a server
      // rejects them.
      thoughts: Object.keys(tools).length > 0 ? this.thoughts : 'words',
    } as const;
    const all = await this.buildMessages(reader, { maxTokens, inputLimit }, addedNotes);
    await pace();
    const fitted =
      countAllTokens(all) > maxTokens * TOLERANCE ? trimToolResults(all, maxTokens) : all;
    this.size = fixed + countAllTokens([...fitted, ...tail]);
    return {
      system: { role: 'system', content: system, providerOptions: cacheOptions },
      messages: mergeMessages([...markCacheEnd(mergeMessages(fitted)), ...tail]),
    };
  }

  /**
   * Compares the token count of the server with our estimate, and stores the difference for later
   * requests.
   */
  learnFromUsage(inputTokens: number | undefined): void {
    if (inputTokens) learnTokenScale(this.limits, this.size, inputTokens);
    saveLearnedLimits(this.target.workspace, this.target.choice, this.limits);
  }

  /**
   * Reduces the prompt after the server has rejected it as too long. Returns whether the next
   * request is smaller.
   */
  async shrink(reason: string, extras: PromptExtras): Promise<boolean> {
    const before = this.size;
    const { most, sent } = parseTokenLimits(reason);
    if (sent) learnTokenScale(this.limits, before, sent);
    if (most) recordRefusal(this.limits, { window: most }, this.turn.w.clock.now());
    this.window = Math.min(this.window, most ?? this.window);
    this.shrinkFactor /= 2;
    await this.build(extras);
    return this.size < before * 0.95;
  }

  /**
   * Changes how earlier reasoning is sent after the server has rejected it. Some servers reject
   * the reasoning of their own models, others reject tool calls without reasoning. Returns
   * whether the next request differs.
   */
  adaptReasoning(reason: string): boolean {
    if (this.thoughts === 'words') return false;
    const mode = parseReasoningMode(reason);
    this.thoughts = this.triedThoughts.has(mode) ? 'words' : mode;
    this.triedThoughts.add(mode);
    // The fallback to plain text is not stored: its cause may be a single conversation.
    if (this.thoughts !== 'words') {
      recordRefusal(this.limits, { thoughts: mode }, this.turn.w.clock.now());
    }
    return true;
  }

  private async buildMessages(
    reader: HistoryReader,
    size: { maxTokens: number; inputLimit: number },
    addedNotes: RecalledMemory['addedNotes'],
  ): Promise<ModelMessage[]> {
    const { w, threadId } = this.turn;
    const [head, shown] = await this.readFittingMessages(reader);
    for (const { message, modelMessages } of shown) {
      const { text } = addedNotes.get(message.id) ?? {};
      if (text) modelMessages.unshift(makeNote('New in your notes:', wrapInTag('notes', text)));
    }
    const said = shown.flatMap((one) => one.modelMessages);
    const maxTokens = Math.max(size.maxTokens - countAllTokens(head), size.maxTokens / 3);
    const hasJustFailed = this.failedAt !== null && shown.length < this.failedAt + RETRY_AFTER;
    if (countAllTokens(said) > maxTokens && !hasJustFailed) {
      await letOthersPass();
      const ask = (prompt: string) => this.ask(prompt, shown.length);
      const isShorter = await summarizeOldest(w, threadId, shown, { ...size, maxTokens, ask });
      if (isShorter) return this.buildMessages(reader, size, addedNotes);
    }
    return [...head, ...said];
  }

  private async ask(prompt: string, length: number): Promise<string> {
    try {
      const summary = await this.target.ask(prompt);
      this.failedAt = summary.trim() ? null : length;
      return summary;
    } catch {
      this.turn.signal.throwIfAborted();
      this.failedAt = length;
      return '';
    }
  }

  /** Reads the messages again without the older files if all files together are too large. */
  private async readFittingMessages(
    reader: HistoryReader,
  ): ReturnType<PromptBuilder['readMessages']> {
    const [head, shown] = await this.readMessages(reader);
    const messages = [...head, ...shown.flatMap((one) => one.modelMessages)];
    const usualLimit =
      reader.inputs.protocol === 'google' ? MAX_FILE_BYTES : Number.POSITIVE_INFINITY;
    const omitted = findFilesOverLimit(messages, this.limits.fileBytes ?? usualLimit);
    if (omitted.length === 0) return [head, shown];
    const inputs = { ...reader.inputs, omitted: new Set(omitted) };
    return this.readMessages({ ...reader, inputs });
  }

  /**
   * Returns the summary with the requests that are still open from that time, and all later
   * messages.
   */
  private async readMessages(
    reader: HistoryReader,
  ): Promise<[head: ModelMessage[], shown: HistoryEntry[]]> {
    const { w, threadId } = this.turn;
    const pace = createPacer();
    const { branch, from, summary, open, news } = readThreadContext(w, threadId);
    // In the same step: a message that arrives later is not in this request and needs an answer.
    this.turn.clearAddedMessages();
    await pace();
    const format = (messages: MessageRecord[]) =>
      buildHistory(w, threadId, w.callbacks.formatHistoryForBot(this.turn, messages), reader);
    const files = from ? listThreadFiles(w, threadId, from) : [];
    const names = [...new Set(files.map(({ name }) => name))].join(', ');
    const head = [
      summary &&
        makeNote('What was said before in this conversation:', wrapInTag('summary', summary)),
      names && makeNote(`Files from that time, which read_file opens: ${names}`),
      ...(await format(open)).flatMap(({ modelMessages }) => modelMessages),
      news && makeNewsMessage(news, reader.window),
    ];
    return [head.filter((one) => one !== ''), await format(branch)];
  }
}
