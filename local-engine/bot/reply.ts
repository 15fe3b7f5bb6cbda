import type { Workspace } from '../context';
import { isPractice } from '../models/providers';
import type { Request } from '../workspace/requests';
import { continueAfter as practiceContinues } from './continue';
import { modelAnswer } from './modelAnswer';
import { practiceAnswer } from './practice';
import { selectionOf } from './selection';
import type { Script } from './turn';

/** Answers a message with the model that is chosen for its thread. */
export const answerTo =
  (text: string): Script =>
  (turn) =>
    isPractice(selectionOf(turn)) ? practiceAnswer(text)(turn) : modelAnswer(turn);

/** Goes on once the user has decided. */
export const continueAfter =
  (w: Workspace, request: Request): Script =>
  (turn) =>
    isPractice(selectionOf(turn)) ? practiceContinues(w, request)(turn) : modelAnswer(turn);
