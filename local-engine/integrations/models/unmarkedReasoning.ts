import type { LanguageModelMiddleware } from 'ai';

const END_TAG = '</think>';
/**
 * The tag that ends a model's reasoning. In backticks it is part of an answer that explains such
 * tags, so it does not count.
 */
const endTagPattern = /(?<!`)<\/think>\s*/;

/** ID of the stream part that marks all text before it as reasoning. */
export const UNMARKED_REASONING = 'unmarked-thought';

/**
 * Counts the characters at the end of a text that may be the beginning of `</think>`, with or
 * without a backtick before it. The rest may follow in the next part of the stream.
 */
function countPossibleTag(text: string): number {
  for (let length = Math.min(END_TAG.length, text.length); length > 0; length -= 1) {
    const last = text.slice(-length);
    if (END_TAG.startsWith(last) || `\`${END_TAG}`.startsWith(last)) return length;
  }
  return 0;
}

/** Detects reasoning that has an end tag but no start tag. Many local models write it like this. */
export const separateUnmarkedReasoning: LanguageModelMiddleware = {
  specificationVersion: 'v3',
  async wrapGenerate({ doGenerate }) {
    const { content, ...rest } = await doGenerate();
    return {
      ...rest,
      content: content.map((part) =>
        part.type === 'text'
          ? { ...part, text: part.text.split(endTagPattern).at(-1) ?? '' }
          : part,
      ),
    };
  },
  async wrapStream({ doStream }) {
    const { stream, ...rest } = await doStream();
    let held = '';
    return {
      ...rest,
      stream: stream.pipeThrough(
        new TransformStream({
          transform(part, controller) {
            const isText = part.type === 'text-delta';
            if (!isText && part.type !== 'text-end') return controller.enqueue(part);
            const text = held + (isText ? part.delta : '');
            const sendText = (delta: string) => {
              if (delta) controller.enqueue({ type: 'text-delta', id: part.id, delta });
            };
            const [thought = '', answer] = text.split(endTagPattern);
            if (answer !== undefined) {
              sendText(thought);
              controller.enqueue({ type: 'reasoning-start', id: UNMARKED_REASONING });
              controller.enqueue({ type: 'reasoning-end', id: UNMARKED_REASONING });
            }
            const left = answer ?? text;
            const count = isText ? countPossibleTag(left) : 0;
            held = left.slice(left.length - count);
            sendText(left.slice(0, left.length - count));
            if (!isText) controller.enqueue(part);
          },
        }),
      ),
    };
  },
};
