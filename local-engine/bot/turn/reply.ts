import type { Workspace } from '../../context';
import type { Request } from '../../homes/threads/requests';
import { isPractice } from '../../reach/models/providers';
import { isStarter } from '../../reach/starter/instance';
import { needFreeMessage } from '../../reach/starter/needFreeMessage';
import { runAllowed } from '../asking/allowedCall';
import { practiceAnswer } from '../practice/practice';
import { quoteOutput } from '../practice/serverWish';
import { continueAfter as practiceContinues } from './continue';
import { modelAnswer } from './modelAnswer';
import { selectionOf } from './selection';
import type { Script } from './turn';

/** Answers a message with the model that is chosen for its thread. Nobody waits for the answer to an
 * unattended one. */
export const answerTo =
  (text: string, { isUnattended = false } = {}): Script =>
  async (turn) => {
    const selection = selectionOf(turn);
    if (isStarter(selection)) needFreeMessage(turn);
    turn.isPractice = isPractice(turn.w, selection);
    if (turn.isPractice) return practiceAnswer(text)(turn);
    return modelAnswer(turn, { isUnattended });
  };

/** Goes on once the user has decided. */
export const continueAfter =
  (w: Workspace, request: Request): Script =>
  async (turn) => {
    const output = await runAllowed(turn, request);
    turn.isPractice = isPractice(turn.w, selectionOf(turn));
    if (turn.isPractice) {
      return output === undefined
        ? practiceContinues(w, request)(turn)
        : { text: quoteOutput(w, output) };
    }
    return modelAnswer(turn, { isAgreed: request.kind === 'permission' });
  };
