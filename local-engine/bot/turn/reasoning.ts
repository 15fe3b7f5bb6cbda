import type { TextStreamPart, ToolSet } from 'ai';
import { newId } from '../../base/ids';
import type { ModelReasoning, ModelSelection, ToolCall } from '../../wire';

/** The key under which the reasoning of a model is stored. */
export const getReasoningKey = ({ instanceId, model }: ModelSelection): string =>
  `${instanceId}/${model}`;

/**
 * Collects the reasoning in a response. Some providers reject the next request after a tool call
 * unless it contains the earlier reasoning with its signature.
 */
export class ReasoningCollector {
  private readonly reasoning = new Map<
    string,
    { text: string; options?: ModelReasoning['options'] }
  >();
  private readonly signatures = new Map<string, ModelReasoning['options']>();

  collect(part: TextStreamPart<ToolSet>): void {
    if (!/^reasoning-(start|delta|end)$/.test(part.type) || !('id' in part)) return;
    const { text, options } = this.reasoning.get(part.id) ?? { text: '' };
    const more = part.type === 'reasoning-delta' ? part.text : '';
    this.reasoning.set(part.id, { text: text + more, options: part.providerMetadata ?? options });
  }

  /** Some providers sign the tool call instead of the reasoning. */
  addSignature({ id }: ToolCall, options: ModelReasoning['options']): void {
    this.signatures.set(id, options);
  }

  /** Stores the reasoning with the tool calls of the response. */
  attachTo(calls: ToolCall[], choice: ModelSelection): void {
    const [model, answer] = [getReasoningKey(choice), newId()];
    const reasoning = [...this.reasoning.values()].filter(({ text, options }) => text || options);
    calls.forEach((call, index) => {
      const options = this.signatures.get(call.id);
      const isFirst = index === 0 && reasoning.length > 0;
      call.thought = { model, answer, ...(isFirst && { reasoning }), ...(options && { options }) };
    });
  }
}
