/*
 * Chooses who answers a turn, both for a new message and after a decision of the user. Both
 * scripts first make sure that the turn has the means to answer, then record on the turn whether
 * it is practice, and end in either a practice answer or a model answer.
 */
import type { Workspace } from '../../context';
import type { Request } from '../../homes/threads/requests';
import { isPractice } from '../../reach/models/providers';
import { selectionOf } from '../../reach/models/selection';
import { isStarter } from '../../reach/starter/instance';
import { needFreeMessage } from '../../reach/starter/needFreeMessage';
import { takeFromPool } from '../../sharing/lentPurse';
import { withinOf } from '../../sharing/loan';
import { runAllowed } from '../asking/allowedCall';
import { practiceAnswer } from '../practice/practice';
import { quoteOutput } from '../practice/serverWish';
import { continueAfter as practiceContinues } from './continue';
import { lacksInstructions, modelFor, needMeans, practices } from './means';
import { modelAnswer } from './modelAnswer';
import { sayOnce } from './sayOnce';
import type { Script } from './turn';

const ALONE = 'On a model of your own I work without what my owner has told me.';
const ALONE_IN_ROOM = 'Until my owner agrees I work here without what they have told me.';

/** Answers a message with the model that is chosen for its thread. Nobody waits for the answer to an
 * unattended one. */
export const answerTo =
  (text: string, { isUnattended = false } = {}): Script =>
  async (turn) => {
    needMeans(turn);
    const { w, choice, loan, isHosted } = modelFor(turn, selectionOf(turn));
    if (isStarter(choice)) {
      // A loan that is not hosted is charged to the pool of the turn's own workspace. Other uses
      // of the starter need a free message in the workspace that `modelFor` returned.
      if (loan && !isHosted) takeFromPool(turn.w, loan);
      else needFreeMessage(w);
    }
    turn.isPractice = isPractice(w, choice);
    if (turn.isPractice) return practiceAnswer(text)(turn);
    // Comes after the practice branch, so practice answers go without this remark.
    if (lacksInstructions(turn)) {
      sayOnce(turn, { text: withinOf(turn) === 'room' ? ALONE_IN_ROOM : ALONE });
    }
    return modelAnswer(turn, { isUnattended });
  };

/** Goes on once the user has decided. */
export const continueAfter =
  (w: Workspace, request: Request): Script =>
  async (turn) => {
    needMeans(turn);
    // Runs before the branch, so the action is carried out in practice as well.
    const output = await runAllowed(turn, request);
    turn.isPractice = practices(turn);
    if (turn.isPractice) {
      // Only undefined counts as no output; an empty string is still quoted.
      return output === undefined
        ? practiceContinues(w, request)(turn)
        : { text: quoteOutput(w, output) };
    }
    const isAgreed = request.kind === 'permission';
    return modelAnswer(turn, { isAgreed, questionId: request.messageId });
  };
