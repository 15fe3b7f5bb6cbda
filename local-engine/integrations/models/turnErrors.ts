import type { TranslatableText } from '../../base/texts/translatableText';

/** Thrown to end the turn of a bot. The message is shown to the user. */
export class TurnAborted extends Error {}

/** Thrown if a spending cap, a shared budget or the free allowance is used up. */
export class StoppedByCap extends TurnAborted {
  constructor(
    reason: string,
    /** Why a shared bot cannot be used now. Absent if a limit of the user's own account applies. */
    readonly loanCode?: string,
    /** The message before its translation, for rooms whose members read different languages. */
    readonly wording?: TranslatableText,
  ) {
    super(reason);
  }
}
