import type { TextStreamPart, ToolSet } from 'ai';
import { newId } from '../../base/ids';
import type { ModelSelection, Thought, ToolCall } from '../../wire';

/** The name under which the thoughts of a model are kept. */
export const thinkerOf = ({ instanceId, model }: ModelSelection): string =>
  `${instanceId}/${model}`;

/** Gathers what a model thinks in one answer. Makers that let it think before it calls a tool refuse
 * the next request unless they read that again, with the signature that they gave it. */
export class Thoughts {
  private readonly reasoning = new Map<string, { text: string; options?: Thought['options'] }>();
  private readonly signed = new Map<string, Thought['options']>();

  hear(part: TextStreamPart<ToolSet>): void {
    if (!/^reasoning-(start|delta|end)$/.test(part.type) || !('id' in part)) return;
    const { text, options } = this.reasoning.get(part.id) ?? { text: '' };
    const more = part.type === 'reasoning-delta' ? part.text : '';
    this.reasoning.set(part.id, { text: text + more, options: part.providerMetadata ?? options });
  }

  /** A maker may sign the call itself. */
  sign({ id }: ToolCall, options: Thought['options']): void {
    this.signed.set(id, options);
  }

  /** Keeps them with the calls that came of them. */
  keepWith(calls: ToolCall[], choice: ModelSelection): void {
    const [model, answer] = [thinkerOf(choice), newId()];
    const reasoning = [...this.reasoning.values()].filter(({ text, options }) => text || options);
    calls.forEach((call, index) => {
      const options = this.signed.get(call.id);
      const isFirst = index === 0 && reasoning.length > 0;
      call.thought = { model, answer, ...(isFirst && { reasoning }), ...(options && { options }) };
    });
  }
}
