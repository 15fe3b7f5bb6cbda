import type { HighlightAnswer, HighlightRequest } from './highlightTokens';
import { tokenise } from './tokenise';

const answer = (message: HighlightAnswer) => postMessage(message);

addEventListener('message', async ({ data }: MessageEvent<HighlightRequest>) => {
  const { id, code, language, grammar } = data;
  try {
    answer({ id, lines: await tokenise(code, language, grammar) });
  } catch (error) {
    answer({ id, error: String(error) });
  }
});
