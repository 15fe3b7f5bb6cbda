import type { LanguageModelMiddleware } from 'ai';

const END = '</think>';
/** In an answer about such tags it stands as code. */
const ending = /(?<!`)<\/think>\s*/;

/** The part of the stream that says: what the model wrote so far was a thought. */
export const UNMARKED_THOUGHT = 'unmarked-thought';

/** How much of the end of a text could be the beginning of the tag, or of the tag as code. */
function countHeld(text: string): number {
  for (let length = Math.min(END.length, text.length); length > 0; length -= 1) {
    const last = text.slice(-length);
    if (END.startsWith(last) || `\`${END}`.startsWith(last)) return length;
  }
  return 0;
}

/** Notices a thought that ends although it never began, as many local models write it. */
export const unmarkedThought: LanguageModelMiddleware = {
  specificationVersion: 'v3',
  async wrapGenerate({ doGenerate }) {
    const { content, ...rest } = await doGenerate();
    return {
      ...rest,
      content: content.map((part) =>
        part.type === 'text' ? { ...part, text: part.text.split(ending).at(-1) ?? '' } : part,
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
            const say = (delta: string) => {
              if (delta) controller.enqueue({ type: 'text-delta', id: part.id, delta });
            };
            const [thought = '', answer] = text.split(ending);
            if (answer !== undefined) {
              say(thought);
              controller.enqueue({ type: 'reasoning-start', id: UNMARKED_THOUGHT });
              controller.enqueue({ type: 'reasoning-end', id: UNMARKED_THOUGHT });
            }
            const left = answer ?? text;
            const count = isText ? countHeld(left) : 0;
            held = left.slice(left.length - count);
            say(left.slice(0, left.length - count));
            if (!isText) controller.enqueue(part);
          },
        }),
      ),
    };
  },
};
