type RateLimiter = (now?: number) => boolean;

/** Allows 20 actions per app, at most one per second. */
export function createActionLimiter(): RateLimiter {
  let accepted = 0;
  let last = Number.NEGATIVE_INFINITY;
  return (now = Date.now()) => {
    if (accepted >= 20 || now - last < 1000) return false;
    accepted += 1;
    last = now;
    return true;
  };
}

/** Allows 50 state requests per second. */
export function createStateRequestLimiter(): RateLimiter {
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
