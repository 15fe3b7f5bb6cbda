import type { Wording } from '../../base/words/wording';

/** Ends an answer that cannot go on. */
export class BrokeOff extends Error {}

/** Keeps an answer from beginning, or from going on. Its reason says everything. */
export class StoppedByCap extends BrokeOff {
  constructor(
    reason: string,
    /** Why somebody lends the bot no longer, or not now: no limit of the person's own. */
    readonly loanCode?: string,
    /** What the reason was made of, where people read it in several languages. */
    readonly wording?: Wording,
  ) {
    super(reason);
  }
}
