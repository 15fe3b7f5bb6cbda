/** Ends an answer that cannot go on. */
export class BrokeOff extends Error {}

/** Keeps an answer from beginning, or from going on. Its reason says everything. */
export class StoppedByCap extends BrokeOff {
  constructor(
    reason: string,
    /** Why somebody lends the bot no longer, or not now: no limit of the person's own. */
    readonly loanCode?: string,
  ) {
    super(reason);
  }
}
