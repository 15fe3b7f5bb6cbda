type Limiter = (now?: number) => boolean;

/** At most 20 actions of one app, one second apart. */
export function createActionLimiter(): Limiter {
  let accepted = 0;
  let last = Number.NEGATIVE_INFINITY;
  return (now = Date.now()) => {
    if (accepted >= 20 || now - last < 1000) return false;
    accepted += 1;
    last = now;
    return true;
  };
}

/** At most 50 state requests in a second. */
export function createStateRequestLimiter(): Limiter {
  let start = Number.NEGATIVE_INFINITY;
  let count = 0;
  return (now = Date.now()) => {
    if (now - start >= 1000) {
      start = now;
      count = 0;
    }
    count += 1;
    return count <= 50;
  };
}
