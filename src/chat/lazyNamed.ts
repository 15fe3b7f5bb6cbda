import { type ComponentType, type LazyExoticComponent, lazy } from 'react';

const longestPause = 10_000;

/** The engine serves the parts of the page too: while it is away, one that is missing comes later. */
export async function loadPatiently<Result>(load: () => Promise<Result>): Promise<Result> {
  for (let pause = 500; ; pause = Math.min(pause * 2, longestPause)) {
    try {
      return await load();
    } catch {
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
  }
}

/** A component that its file exports by name, loaded when it is first drawn. */
export function lazyNamed<Name extends string, Props>(
  load: () => Promise<{ [Export in Name]: ComponentType<Props> }>,
  name: Name,
): LazyExoticComponent<ComponentType<Props>> {
  return lazy(async () => ({ default: (await loadPatiently(load))[name] }));
}
