import { APICallError, generateText, type LanguageModel, streamText } from 'ai';
import { isRecord } from '../../base/http/input';
import { findBot } from '../../homes/bots/bots';
import { explainFailure, isKeyRefused, ModelFailure } from '../../reach/models/failures';
import { readWishes } from '../../reach/models/levels';
import type { ModelOption } from '../../reach/models/modelServer';
import { findModel } from '../../reach/models/providers';
import { noteKey } from '../../reach/models/refusedKeys';
import { UNMARKED_THOUGHT } from '../../reach/models/unmarkedThought';
import { noteUsage } from '../../reach/models/usage';
import type { ModelSelection, ToolCall } from '../../wire';
import { reportModel } from '../runs/reports';
import { Toolbox } from '../tools/toolbox';
import { openChosen } from './chosenModel';
import { keepWithin } from './compact';
import { readHistory } from './history';
import { instructionsFor } from './instructions';
import { phrase } from './language';
import { pickEffort } from './pickEffort';
import { selectionOf } from './selection';
import { countTokens } from './tokens';
import { type Answer, BrokeOff, type Script, type Turn } from './turn';

/** More calls than this in one answer are a bot that runs in circles. */
const MAX_CALLS = 250;
/** How often a model is told that its call could not be read. */
const MAX_FAULTS = 3;

/** Lets the chosen model answer; when it cannot, its backups in their order. */
export const modelAnswer: Script = async (turn) => {
  const { w, botId } = turn;
  const choices = [
    await pickEffort(turn, selectionOf(turn)),
    ...(findBot(w, botId).settings.fallback ?? []),
  ];
  let reason = '';
  for (const choice of choices) {
    try {
      const { model, option, contextWindow } = await openChosen(w, choice);
      if (reason) {
        turn.endMessage();
        const text = '*{reason} {name} goes on.*\n\n';
        turn.speak(phrase(w, text, { reason, name: option.label }));
      }
      const tools = await Toolbox.open(turn, contextWindow);
      const known = { ...option, contextWindow };
      const answer = await new Conversation(turn, model, choice, known, tools).answer();
      noteKey(w, choice.instanceId, false);
      return answer;
    } catch (error) {
      if (isKeyRefused(error)) noteKey(w, choice.instanceId, true);
      turn.signal.throwIfAborted();
      if (error instanceof BrokeOff) throw error;
      reportModel(turn, choice, error);
      const { message, values } = explainFailure(error);
      // Of a backup that is gone too nobody needs to hear.
      if (!reason || findModel(w, choice)) reason = phrase(w, message, values);
    }
  }
  throw new BrokeOff(reason);
};

interface Spoken {
  calls: ToolCall[];
  /** What the model did wrong when it called a tool. */
  faults: string[];
}

class Conversation {
  private takesEffort = true;
  private takesTools = true;
  private takesFiles = true;

  constructor(
    private readonly turn: Turn,
    private readonly model: LanguageModel,
    private readonly choice: ModelSelection,
    private readonly option: ModelOption & { contextWindow: number },
    private readonly tools: Toolbox,
  ) {}

  async answer(): Promise<Answer> {
    const { turn } = this;
    let [done, faulty] = [0, 0];
    let notes: string[] = [];
    while (done < MAX_CALLS) {
      await this.keepWithinWindow();
      const { calls, faults } = await this.speak(notes);
      if (calls.length === 0 && faults.length === 0) return { text: '' };
      turn.endMessage();
      notes = faults;
      faulty += faults.length;
      if (faulty > MAX_FAULTS) {
        throw new ModelFailure('The model does not get its tools right. Try a larger one.');
      }
      for (const call of calls) {
        done += 1;
        const end = await this.run(call);
        if (end) return end;
      }
    }
    throw new ModelFailure('The bot ran in circles with its tools, so I stopped it.');
  }

  /** One request: text goes out as it comes, calls are gathered. */
  private async speak(notes: string[]): Promise<Spoken> {
    try {
      return await this.request(notes);
    } catch (error) {
      if (!this.canDoWithLess(error)) throw error;
      return this.speak(notes);
    }
  }

  private async request(notes: string[]): Promise<Spoken> {
    const { turn, model, choice, option } = this;
    const { w, threadId } = turn;
    const { effort } = readWishes(option, choice);
    const messages = readHistory(w, threadId, { withFiles: this.takesFiles, room: this.room });
    if (notes.length > 0) messages.push({ role: 'user', content: notes.join('\n') });
    const { fullStream } = streamText({
      model,
      messages,
      system: [instructionsFor(turn, option.contextWindow), this.tools.note]
        .filter(Boolean)
        .join('\n\n'),
      tools: this.takesTools ? this.tools.describe() : undefined,
      providerOptions:
        effort && this.takesEffort ? { openaiCompatible: { reasoningEffort: effort } } : undefined,
      abortSignal: turn.signal,
      maxRetries: 0,
      // Each failure comes through the stream as well.
      onError: () => {},
    });
    const spoken: Spoken = { calls: [], faults: [] };
    let end: string | undefined;
    let length = 0;
    for await (const part of fullStream) {
      turn.signal.throwIfAborted();
      if (part.type === 'text-delta') {
        turn.speak(part.text);
        length += part.text.length;
      } else if (part.type === 'reasoning-start' && part.id === UNMARKED_THOUGHT) {
        turn.takeBack(length);
        length = 0;
      } else if (part.type === 'reasoning-delta') turn.thinkAloud(part.text);
      else if (part.type === 'tool-call') takeCall(part, spoken, this.tools);
      else if (part.type === 'error') throw part.error;
      else if (part.type === 'finish-step') {
        end = part.rawFinishReason && part.finishReason;
        noteUsage(turn, choice, part.usage);
      }
    }
    if (end === undefined) throw new ModelFailure('The model stopped in the middle of its answer.');
    if (end === 'length' && spoken.calls.length === 0) {
      throw new BrokeOff('The answer is longer than this model may write at once.');
    }
    return spoken;
  }

  /** Some models take no effort, tools or pictures, and say so only when they are asked. */
  private canDoWithLess(error: unknown): boolean {
    if (!APICallError.isInstance(error) || (error.statusCode ?? 500) >= 500) return false;
    const reason = `${error.message} ${error.responseBody}`;
    if (this.takesEffort && /reasoning.?effort/i.test(reason)) this.takesEffort = false;
    else if (this.takesTools && /\btools?\b|function.?call/i.test(reason)) this.takesTools = false;
    else if (this.takesFiles && /image|vision|multimodal|content.?part/i.test(reason)) {
      this.takesFiles = false;
    } else return false;
    return true;
  }

  /** Gives an answer when the call ends the turn. */
  private async run(call: ToolCall): Promise<Answer | null> {
    const { turn } = this;
    const tool = this.tools.find(call.name);
    if (!tool) return null;
    let work = async () => (await tool.work?.(turn, call.input)) ?? '';
    try {
      const question = await tool.ask?.(turn, call.input, call);
      if (question) return question;
    } catch (error) {
      work = () => Promise.reject(error);
    }
    // A step that failed stands in the conversation as well; the model reads it there.
    const step = { name: tool.name, detail: tool.detail(call.input), takes: 0, call, work };
    await turn.runTool(step).catch(() => turn.signal.throwIfAborted());
    return null;
  }

  /** How many tokens the conversation may take. */
  private get room(): number {
    const { contextWindow } = this.option;
    const instructions = instructionsFor(this.turn, contextWindow);
    const told = countTokens(instructions) + 1500 + this.tools.size;
    return Math.max(contextWindow * 0.7 - told, 1000);
  }

  private async keepWithinWindow(): Promise<void> {
    const { turn, model, choice, room } = this;
    const ask = async (prompt: string) => {
      const { text, usage } = await generateText({ model, prompt, abortSignal: turn.signal });
      noteUsage(turn, choice, usage);
      return text;
    };
    await keepWithin(turn.w, turn.threadId, { room, ask });
  }
}

interface Called {
  toolCallId: string;
  toolName: string;
  input: unknown;
  invalid?: boolean | undefined;
}

function takeCall(
  { toolCallId: id, toolName: name, input, invalid }: Called,
  to: Spoken,
  tools: Toolbox,
): void {
  if (!tools.find(name)) to.faults.push(`[There is no tool "${name}". Use only those you have.]`);
  else if (invalid || !isRecord(input)) {
    to.faults.push(`[Your call of "${name}" was not run: its arguments are no JSON object.]`);
  } else to.calls.push({ id, name, input });
}
