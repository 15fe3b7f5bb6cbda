import type { Workspace } from '../../context';
import { isLentModel } from '../../homes/bots/lentModel';
import { isPractice } from '../../reach/models/providers';
import { type Place, selectionOf } from '../../reach/models/selection';
import { findHost, isHostModel } from '../../sharing/hosts';
import { hasComputer } from '../../sharing/lentFolders';
import { findLoan, type Loan, lenderOf, lentChoice, needLent } from '../../sharing/loan';
import { withinLoan } from '../../sharing/stopLent';
import type { ModelSelection } from '../../wire';

/** A home that gives something to a turn, and the bot there to which it belongs. */
export interface Giver {
  w: Workspace;
  botId: string;
}

/**
 * What a turn uses, kind by kind, each with its giver. Where the bot speaks is another matter: that is
 * the turn's own home and thread. For a bot of one's own both are the same. A yes is asked of whoever
 * gives what is used.
 */
export interface Means {
  /** Who the bot is and what it was told. */
  instructions: Giver;
  /** What it has noted and learned: its own, then what comes with it. */
  knowledge: Giver[];
  /** Whose files it may read beside its own. */
  files: Giver | null;
  /** Connected services, with their keys, that somebody lends beside those of the place. */
  services: Loan | null;
  /** Folders on a computer of somebody else. */
  folders: Loan | null;
}

/** Ends the turn of a bot that is not lent any more. */
export function meansOf(place: Place): Means {
  const own = { w: place.w, botId: place.botId };
  const loan = findLoan(place.w, place.botId);
  const alone = { instructions: own, knowledge: [own], files: null, services: null, folders: null };
  if (!loan) return alone;
  withinLoan(place.w, () => needLent(loan));
  const lender = lenderOf(loan);
  const { hasKnowledge, hasFiles, computer, tellsHost } = loan.invite.terms;
  // Whoever has the model can read all that it is told.
  const isSafe = hasKnowledge || tellsHost || isLentModel(selectionOf(place));
  return {
    instructions: isSafe ? lender : own,
    knowledge: hasKnowledge ? [own, lender] : [own],
    files: hasFiles ? lender : null,
    services: computer && loan,
    folders: computer?.files && hasComputer(loan) ? loan : null,
  };
}

/** To be asked before a turn does anything. */
export const needMeans = (place: Place): void => void meansOf(place);

/** Whether a lent bot works without what its owner has told it. */
export const lacksInstructions = (place: Place): boolean =>
  findLoan(place.w, place.botId) !== undefined && meansOf(place).instructions.w === place.w;

/** The model, the account and keys behind it, and who pays. */
export interface ModelMeans extends Giver {
  /** The model as its giver knows it: account and key are found there. */
  choice: ModelSelection;
  /** Whoever else pays for it; absent for one's own. */
  loan?: Loan;
  /** It is that of the host: nobody signs in where the bot speaks, or where it is lent from. */
  isHosted?: true;
}

/** Who gives the model that a bot or a thread has chosen. */
export function modelFor({ w, botId }: Giver, choice: ModelSelection): ModelMeans {
  const loan = isLentModel(choice) ? findLoan(w, botId) : undefined;
  const given = loan
    ? { ...lenderOf(loan), choice: lentChoice(loan, choice), loan }
    : { w, botId, choice };
  return isHostModel(given.choice) ? { ...given, ...findHost(given.w), isHosted: true } : given;
}

/** Whether the bot without a model answers there. */
export function practices(place: Place): boolean {
  const { w, choice } = modelFor(place, selectionOf(place));
  return isPractice(w, choice);
}
