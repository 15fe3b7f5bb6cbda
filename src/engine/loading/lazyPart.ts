import type { loadOnce } from './loadOnce';
import { loadWithRetry } from './loadWithRetry';

/** A part of an object whose module is loaded on demand. */
export interface LazyPart<Part> {
  /** Returns undefined until the module is loaded. */
  find(): Part | undefined;
  load(): Promise<Part>;
}

export function createLazyPart<Module, Part>(
  module: ReturnType<typeof loadOnce<Module>>,
  build: (module: Module) => Part,
): LazyPart<Part> {
  let part: Part | undefined;
  function find(): Part | undefined {
    const loaded = module.ifLoaded();
    if (loaded) part ??= build(loaded);
    return part;
  }
  return {
    find,
    async load() {
      const loaded = await loadWithRetry(module.load);
      // Another call may have built the part in the meantime.
      part ??= build(loaded);
      return part;
    },
  };
}

/** Passes the part to `call`, immediately if its module is loaded. */
export const callLazily = async <Part, Result>(
  { find, load }: LazyPart<Part>,
  call: (part: Part) => Result,
): Promise<Awaited<Result>> => await call(find() ?? (await load()));

/** The methods of a part as its callers see them: each result may have to wait for the module. */
export type LazyMethods<Part> = {
  [Name in keyof Part]: Part[Name] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Promise<Awaited<Result>>
    : never;
};

/**
 * Adds the methods of a lazy part to an object. The first call loads the part. The methods are on
 * the prototype, so `{ ...object }` does not copy them.
 */
export function addLazyMethods<Own extends object, Part extends object>(
  own: Own,
  part: LazyPart<Part>,
): Own & LazyMethods<Omit<Part, keyof Own>> {
  const prototype = new Proxy(Object.create(Object.getPrototypeOf(own)), {
    get(known, name) {
      // A `then` method would turn the object into a promise.
      if (name in known || name === 'then' || typeof name === 'symbol') return known[name];
      const method = (...args: unknown[]) =>
        callLazily(part, (loaded) =>
          (loaded as Record<string, (...args: unknown[]) => unknown>)[name]?.(...args),
        );
      Object.assign(own, { [name]: method });
      return method;
    },
  });
  return Object.setPrototypeOf(own, prototype);
}
