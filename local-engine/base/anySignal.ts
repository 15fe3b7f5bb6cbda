const sourceSignals = new WeakMap<AbortSignal, AbortSignal[]>();

/**
 * Aborts with the first of several signals. Node frees a timeout signal that only
 * `AbortSignal.any()` refers to, and it would then never fire; so the sources are stored here.
 */
export function anySignal(...signals: AbortSignal[]): AbortSignal {
  const any = AbortSignal.any(signals);
  sourceSignals.set(any, signals);
  return any;
}
