/*
 * Chooses how a turn is answered, either for a new message or after the user's decision. Both
 * handlers first require the resources of the turn, then set `turn.isPractice` and go to the
 * practice bot or to `answerWithModel`. A new message may also be charged or counted before that,
 * and may get a notice; a decision is first recorded and its approved call run, so that the answer
 * can build on the outcome.
 */
import type { Workspace } from '../../context';
import { modelSelectionOf } from '../../integrations/models/modelSelection';
import { usesPracticeScript } from '../../integrations/models/providers';
import { requireFreeMessage } from '../../integrations/starter/requireFreeMessage';
import { isStarter } from '../../integrations/starter/starterInstance';
import { chargeSharedPool } from '../../sharing/lentBudget';
import { getHostedPlace } from '../../sharing/loan';
import type { UserRequest } from '../../workspaces/threads/userRequests';
import { runApprovedCall } from '../approvals/runApprovedCall';
import { continuePractice } from '../practice/continuePractice';
import { answerWithPracticeBot } from '../practice/practiceBot';
import { formatServerOutput } from '../practice/serverIntent';
import { addNoticeOnce } from './addNoticeOnce';
import { answerWithModel } from './answerWithModel';
import { hearDecision, tellNews } from './news';
import type { TurnHandler } from './turn';
import {
  lacksInstructions,
  requireTurnResources,
  resolveModel,
  usesPracticeBot,
} from './turnResources';

const NO_INSTRUCTIONS = "On your own model I work without my owner's instructions.";
const NO_INSTRUCTIONS_IN_ROOM = 'Until my owner agrees, I work here without their instructions.';

/**
 * Returns a handler that answers the newest message of the thread with its selected model, which
 * reads the whole thread. Only the practice bot needs the text of the message. `isUnattended` means
 * that no user waits for the answer.
 */
export const answerMessage =
  (practiceText: string, { isUnattended = false } = {}): TurnHandler =>
  async (turn) => {
    requireTurnResources(turn);
    const { w, choice, loan, isHosted } = resolveModel(turn, modelSelectionOf(turn));
    // A starter model is paid for in one of two ways: on a loan that is not hosted the message is
    // charged to the shared pool, and in all other cases it must pass `requireFreeMessage`. This
    // comes before any answering, so a refusal thrown here stops the turn before the model is
    // called.
    if (isStarter(choice)) {
      if (loan && !isHosted) chargeSharedPool(turn.w, loan);
      else requireFreeMessage(w);
    }
    turn.isPractice = usesPracticeScript(w, choice);
    // Practice turns leave here, so they get neither the notice about instructions nor the news
    // below.
    if (turn.isPractice) return answerWithPracticeBot(practiceText)(turn);
    if (lacksInstructions(turn)) {
      addNoticeOnce(turn, {
        text: getHostedPlace(turn) === 'room' ? NO_INSTRUCTIONS_IN_ROOM : NO_INSTRUCTIONS,
      });
    }
    tellNews(turn);
    return answerWithModel(turn, { isUnattended });
  };

/** Returns a handler that continues after the user's decision. */
export const continueAfterDecision =
  (w: Workspace, request: UserRequest): TurnHandler =>
  async (turn) => {
    requireTurnResources(turn);
    // The decision is heard before the approved call runs, and both come before the model is asked
    // to go on.
    hearDecision(turn, request.messageId);
    const output = await runApprovedCall(turn, request);
    turn.isPractice = usesPracticeBot(turn);
    if (turn.isPractice) {
      // Without output from the approved call the practice script continues from the request;
      // otherwise the output itself, formatted, is the whole answer. An empty string counts as
      // output, because only `undefined` is tested.
      return output === undefined
        ? continuePractice(w, request)(turn)
        : { text: formatServerOutput(w, output) };
    }
    // Only a request of the kind `permission` counts as agreement; for other kinds the model
    // continues with `isAgreed` false, but still learns which message held the question.
    const isAgreed = request.kind === 'permission';
    return answerWithModel(turn, { isAgreed, questionId: request.messageId });
  };
