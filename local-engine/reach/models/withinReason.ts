import { LONGEST_TEXT, limited } from '../limited';
import { ModelFailure } from './failures';

/** The answer of a model server, broken off where it sends what no model writes. */
export const withinReason = (answer: Response): Response =>
  limited(answer, {
    text: LONGEST_TEXT,
    fail: () => new ModelFailure('The server sent more at once than an answer can hold.'),
  });
