/** Runs work that is divided into steps without any pause, and returns its result. */
export function runToEnd<Result>(work: Generator<unknown, Result>): Result {
  let step = work.next();
  while (!step.done) step = work.next();
  return step.value;
}
