import type { LanguageModelUsage, TextStreamPart, ToolSet } from 'ai';
import { isRecord } from '../../base/http/input';
import { newId } from '../../base/ids';
import { isTooDeep } from '../../base/nesting';
import { ModelError } from '../../integrations/models/modelErrors';
import { TurnAborted } from '../../integrations/models/turnErrors';
import { UNMARKED_REASONING } from '../../integrations/models/unmarkedReasoning';
import type { ModelReasoning, ModelSelection, ToolCall } from '../../wire';
import type { Toolbox } from '../tools/toolbox';
import { ReasoningCollector } from './reasoning';
import type { Turn } from './turn';

interface ToolCallPart {
  toolName: string;
  providerMetadata?: ModelReasoning['options'];
  input: unknown;
}

/**
 * The ids of the server are not used: some servers repeat them, and others reject repeated ids.
 * Mistral only accepts ids of nine letters and digits.
 */
const makeCallId = (): string => newId().replaceAll('-', '').slice(0, 9);

/**
 * In characters, more than any model writes in one response. Storing a message of this length, and
 * adding it to the search index, already takes a tenth of a second.
 */
const MAX_LENGTH = 1_000_000;
/** More tool calls than any model makes in one response. A whole answer has room for 250. */
const MAX_CALLS = 1000;

/** Returns what the model has written in a part of its response. */
function getWrittenText(part: TextStreamPart<ToolSet>): string {
  if (part.type === 'tool-input-delta') return part.delta;
  return part.type === 'text-delta' || part.type === 'reasoning-delta' ? part.text : '';
}

/**
 * The response of a model to one request. It keeps the parts that have arrived, even if the
 * request fails later.
 */
export class ModelResponse {
  text = '';
  readonly calls: ToolCall[] = [];
  /** Errors in the tool calls of the model, which it reads in the next request. */
  readonly callErrors: string[] = [];
  /**
   * Everything that the model has written, including reasoning and tool arguments, to estimate
   * its tokens.
   */
  rawText = '';
  usage: Partial<LanguageModelUsage> = {};
  private end: string | undefined;
  private reason = '';
  private readonly reasoning = new ReasoningCollector();

  constructor(
    private readonly turn: Turn,
    private readonly tools: Toolbox,
    private readonly choice: ModelSelection,
  ) {}

  get hasStarted(): boolean {
    return this.end !== undefined || this.rawText !== '';
  }

  /**
   * Streams the text to the user and collects the tool calls. `onStart` runs once the model has
   * accepted the request, before its first word.
   */
  async readStream(
    stream: AsyncIterable<TextStreamPart<ToolSet>>,
    onStart: () => void,
  ): Promise<void> {
    for await (const part of stream) {
      this.turn.signal.throwIfAborted();
      if (part.type === 'error') throw part.error;
      const written = getWrittenText(part);
      const isTooLong = this.rawText.length + written.length > MAX_LENGTH;
      if (isTooLong || this.calls.length + this.callErrors.length > MAX_CALLS) {
        throw new ModelError('The model kept writing without end, so I stopped it.');
      }
      if (!this.hasStarted && (written || part.type === 'finish-step')) onStart();
      this.rawText += written;
      this.reasoning.collect(part);
      this.handlePart(part);
    }
    this.reasoning.attachTo(this.calls, this.choice);
    this.requireComplete();
  }

  private handlePart(part: TextStreamPart<ToolSet>): void {
    const { turn } = this;
    if (part.type === 'text-delta') {
      turn.draft.write(part.text);
      this.text += part.text;
    } else if (part.type === 'reasoning-start' && part.id === UNMARKED_REASONING) {
      turn.draft.convertToThought(this.text.length);
      this.text = '';
    } else if (part.type === 'reasoning-start') turn.draft.startThought();
    else if (part.type === 'reasoning-delta') turn.draft.think(part.text);
    else if (part.type === 'tool-call') this.addCall(part);
    else if (part.type === 'finish-step') {
      this.usage = part.usage;
      this.end = part.finishReason;
      this.reason = part.rawFinishReason ?? '';
    }
  }

  private addCall({ toolName: name, input: given, providerMetadata }: ToolCallPart): void {
    // The AI SDK parses the arguments also if the request did not offer the tool, but then leaves
    // empty ones as they are. Arguments that are not JSON stay a text.
    const input = typeof given === 'string' && given.trim() === '' ? {} : given;
    if (!this.tools.find(name)) {
      this.callErrors.push(`There is no tool "${name}". Use only those you have.`);
    } else if (!isRecord(input)) {
      this.callErrors.push(
        `Your call of "${name}" was not run: its arguments are not a JSON object.`,
      );
    } else if (isTooDeep(input)) {
      this.callErrors.push(
        `Your call of "${name}" was not run: its arguments are nested too deeply.`,
      );
    } else {
      const call = { id: makeCallId(), name, input };
      this.calls.push(call);
      this.reasoning.addSignature(call, providerMetadata);
    }
  }

  /** Throws if the response was cut off before its end. */
  private requireComplete(): void {
    const { end = '', reason, text, calls } = this;
    // Some servers only send a reason if the response ended early.
    const hasEnded = reason || ['stop', 'tool-calls', 'content-filter'].includes(end);
    if (/malformed.?function/i.test(reason)) {
      this.callErrors.push('Your call was not run, because it could not be read. Write it again.');
    } else if (!hasEnded) throw new ModelError('The model stopped in the middle of its answer.');
    // If a model declines in its own words, that is a complete answer.
    else if (end === 'content-filter' && reason && reason !== 'stop') {
      throw new ModelError(
        text.trim()
          ? 'The provider blocked the rest of the answer.'
          : 'The provider blocked the answer.',
      );
    } else if (end === 'length' && calls.length === 0) {
      throw new TurnAborted('The answer is longer than this model can write at once.');
    }
  }
}
