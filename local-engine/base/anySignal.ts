const kept = new WeakMap<AbortSignal, AbortSignal[]>();

/** Ends with the first of several signals. By itself Node lets go of a time limit that nobody else holds,
 * and the wait would have no end. */
export function anySignal(...signals: AbortSignal[]): AbortSignal {
  const any = AbortSignal.any(signals);
  kept.set(any, signals);
  return any;
}
