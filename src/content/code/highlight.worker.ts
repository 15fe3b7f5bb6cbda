/*
 * Runs the tokeniser in a worker and answers each request with a message that carries the same id,
 * holding either the lines or an error.
 */
import type { HighlightRequest, HighlightResponse } from './highlightTokens';
import { tokenise } from './syntaxColors';

const respond = (message: HighlightResponse) => postMessage(message);

addEventListener('message', async ({ data }: MessageEvent<HighlightRequest>) => {
  const { id, code, language, grammar } = data;
  try {
    respond({ id, lines: await tokenise(code, language, grammar) });
  } catch (error) {
    // Without this answer, the sender's promise would stay pending until its timeout.
    respond({ id, error: String(error) });
  }
});
