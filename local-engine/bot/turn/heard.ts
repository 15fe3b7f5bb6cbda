import type { LanguageModelUsage, TextStreamPart, ToolSet } from 'ai';
import { isRecord } from '../../base/http/input';
import { newId } from '../../base/ids';
import { isTooDeep } from '../../base/nesting';
import { BrokeOff } from '../../reach/models/brokeOff';
import { ModelFailure } from '../../reach/models/failures';
import { UNMARKED_THOUGHT } from '../../reach/models/unmarkedThought';
import type { ModelSelection, Thought, ToolCall } from '../../wire';
import type { Toolbox } from '../tools/toolbox';
import { Thoughts } from './thoughts';
import type { Turn } from './turn';

interface Called {
  toolName: string;
  providerMetadata?: Thought['options'];
  input: unknown;
  invalid?: boolean | undefined;
}

/** Some servers use the same few ids again and again, which others refuse: the backup may be one of
 * them. Mistral takes none but those with nine letters and digits. */
const newCallId = (): string => newId().replaceAll('-', '').slice(0, 9);

/** Characters. No model may write half of it at once. */
const LONGEST = 2_000_000;

/** What a model answers to one request. It holds what has come so far, also when the rest never does. */
export class Heard {
  text = '';
  readonly calls: ToolCall[] = [];
  /** What the model did wrong when it called a tool. */
  readonly faults: string[] = [];
  /** All that it wrote: thoughts and arguments as well. */
  written = '';
  usage: Partial<LanguageModelUsage> = {};
  private end: string | undefined;
  private reason = '';
  private readonly thoughts = new Thoughts();

  constructor(
    private readonly turn: Turn,
    private readonly tools: Toolbox,
    private readonly choice: ModelSelection,
  ) {}

  get hasBegun(): boolean {
    return this.end !== undefined || this.written !== '';
  }

  /** Text goes out as it comes, calls are gathered. */
  async listen(stream: AsyncIterable<TextStreamPart<ToolSet>>): Promise<void> {
    for await (const part of stream) {
      this.turn.signal.throwIfAborted();
      if (part.type === 'error') throw part.error;
      this.thoughts.hear(part);
      this.take(part);
      if (this.written.length > LONGEST) {
        throw new ModelFailure('The model wrote without an end, so I stopped it.');
      }
    }
    this.thoughts.keepWith(this.calls, this.choice);
    this.check();
  }

  private take(part: TextStreamPart<ToolSet>): void {
    const { turn } = this;
    if (part.type === 'text-delta') {
      turn.draft.write(part.text);
      this.text += part.text;
      this.written += part.text;
    } else if (part.type === 'reasoning-start' && part.id === UNMARKED_THOUGHT) {
      turn.draft.takeBack(this.text.length);
      this.text = '';
    } else if (part.type === 'reasoning-start') turn.draft.beginThought();
    else if (part.type === 'reasoning-delta') {
      turn.draft.think(part.text);
      this.written += part.text;
    } else if (part.type === 'tool-input-delta') this.written += part.delta;
    else if (part.type === 'tool-call') this.takeCall(part);
    else if (part.type === 'finish-step') {
      this.usage = part.usage;
      this.end = part.finishReason;
      this.reason = part.rawFinishReason ?? '';
    }
  }

  private takeCall({ toolName: name, input, invalid, providerMetadata }: Called): void {
    if (!this.tools.find(name)) {
      this.faults.push(`There is no tool "${name}". Use only those you have.`);
    } else if (invalid || !isRecord(input)) {
      this.faults.push(`Your call of "${name}" was not run: its arguments are no JSON object.`);
    } else if (isTooDeep(input)) {
      this.faults.push(`Your call of "${name}" was not run: its arguments are nested too deeply.`);
    } else {
      const call = { id: newCallId(), name, input };
      this.calls.push(call);
      this.thoughts.sign(call, providerMetadata);
    }
  }

  /** An answer that somebody else has ended is none. */
  private check(): void {
    const { end = '', reason, text, calls } = this;
    // Some give a reason only for an end that came too early.
    const hasEnded = reason || ['stop', 'tool-calls', 'content-filter'].includes(end);
    if (/malformed.?function/i.test(reason)) {
      this.faults.push('Your call was not run, because it could not be read. Write it again.');
    } else if (!hasEnded) throw new ModelFailure('The model stopped in the middle of its answer.');
    // A model that refuses in its own words has answered.
    else if (end === 'content-filter' && reason && reason !== 'stop') {
      throw new ModelFailure(
        text.trim()
          ? 'The provider has held back the rest of the answer.'
          : 'The provider has held back the answer.',
      );
    } else if (end === 'length' && calls.length === 0) {
      throw new BrokeOff('The answer is longer than this model may write at once.');
    }
  }
}
