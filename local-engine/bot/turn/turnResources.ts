import type { Workspace } from '../../context';
import { type BotThread, modelSelectionOf } from '../../integrations/models/modelSelection';
import { usesPracticeScript } from '../../integrations/models/providers';
import { getHost, isHostModel } from '../../sharing/hostModel';
import { hasComputer } from '../../sharing/lentFolders';
import {
  findLoan,
  getLentSelection,
  getOriginalBot,
  type Loan,
  requireActiveLoan,
} from '../../sharing/loan';
import { withLoanErrors } from '../../sharing/loanErrors';
import type { ModelSelection } from '../../wire';
import { isLentModel } from '../../workspaces/bots/lentModelId';

/** The workspace that provides a resource, and the bot there to which the resource belongs. */
export interface ResourceOwner {
  w: Workspace;
  botId: string;
}

/**
 * The resources that a turn uses, each with its owner. For the user's own bot, everything comes
 * from the workspace in which the turn runs. For a lent bot, some resources belong to its lender,
 * who also approves their use.
 */
export interface TurnResources {
  /** Notes and skills: first those of the bot itself, then those that the lender shares. */
  knowledge: ResourceOwner[];
  /** Files of the lender that the bot may read. */
  files: ResourceOwner | null;
  /** Connected services that the lender shares, in addition to those of the workspace. */
  services: Loan | null;
  /** Folders that the lender shares on their computer. */
  folders: Loan | null;
}

/** Returns the resources of a turn. Throws if the bot is no longer lent. */
export function getTurnResources(scope: BotThread): TurnResources {
  const own = { w: scope.w, botId: scope.botId };
  const loan = findLoan(scope.w, scope.botId);
  if (!loan) return { knowledge: [own], files: null, services: null, folders: null };
  withLoanErrors(scope.w, () => requireActiveLoan(loan));
  const lender = getOriginalBot(loan);
  const { hasKnowledge, hasFiles, computer } = loan.invite.terms;
  return {
    knowledge: hasKnowledge ? [own, lender] : [own],
    files: hasFiles ? lender : null,
    services: computer && loan,
    folders: computer?.files && hasComputer(loan) ? loan : null,
  };
}

/** Throws if the bot is no longer lent. Call it at the start of a turn. */
export const requireTurnResources = (scope: BotThread): void => void getTurnResources(scope);

/**
 * Returns whose name, description and instructions of the bot a request to this model may hold. The
 * owner of a model can read its prompts. The lender's instructions are therefore only sent to a
 * model of the lender, unless the lender shares them.
 */
export function getInstructionsOwner(
  { w, botId }: Pick<BotThread, 'w' | 'botId'>,
  model: ModelSelection,
): ResourceOwner {
  const loan = findLoan(w, botId);
  if (!loan) return { w, botId };
  const { hasKnowledge, tellsHost } = loan.invite.terms;
  const mayShare = hasKnowledge || tellsHost || isLentModel(model);
  return mayShare ? getOriginalBot(loan) : { w, botId };
}

/** Returns whether a lent bot has to work without the instructions of its lender. */
export const lacksInstructions = (scope: BotThread): boolean =>
  findLoan(scope.w, scope.botId) !== undefined &&
  getInstructionsOwner(scope, modelSelectionOf(scope)).w === scope.w;

/** A model, the workspace with its credentials, and who pays for it. */
export interface ModelResource extends ResourceOwner {
  /** The model under the ids of its owner's workspace. */
  choice: ModelSelection;
  /** Set if the lender of the bot pays for the model. */
  loan?: Loan;
  /**
   * The model belongs to the host: the owner of the room, or else the owner of this engine. The
   * workspaces of rooms and of the showcase have no user who could connect a model.
   */
  isHosted?: true;
}

/** Finds the owner of a selected model. */
export function resolveModel({ w, botId }: ResourceOwner, choice: ModelSelection): ModelResource {
  const loan = isLentModel(choice) ? findLoan(w, botId) : undefined;
  const resource = loan
    ? { ...getOriginalBot(loan), choice: getLentSelection(loan, choice), loan }
    : { w, botId, choice };
  return isHostModel(resource.choice)
    ? { ...resource, ...getHost(resource.w, resource.botId), isHosted: true }
    : resource;
}

/** Returns whether the practice bot answers here, instead of a model. */
export function usesPracticeBot(scope: BotThread): boolean {
  const { w, choice } = resolveModel(scope, modelSelectionOf(scope));
  return usesPracticeScript(w, choice);
}
