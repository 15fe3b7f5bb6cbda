/** Ends an answer that cannot go on. */
export class BrokeOff extends Error {}

/** Keeps an answer from beginning, or from going on. Its reason says everything. */
export class StoppedByCap extends BrokeOff {}
