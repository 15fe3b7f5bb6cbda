import type { LanguageModelMiddleware } from 'ai';
import { createPacer } from '../../base/letOthersPass';

/**
 * Lets others be answered while a response is read. A server can send a million tiny pieces, or
 * thousands of tool calls in a single event, and a stream reads everything that has arrived without
 * a pause.
 */
export const pauseBetweenParts: LanguageModelMiddleware = {
  specificationVersion: 'v3',
  async wrapStream({ doStream }) {
    const { stream, ...rest } = await doStream();
    const pace = createPacer();
    return {
      ...rest,
      stream: stream.pipeThrough(
        new TransformStream({
          async transform(part, controller) {
            await pace();
            controller.enqueue(part);
          },
        }),
      ),
    };
  },
};
