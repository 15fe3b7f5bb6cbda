import type { loadOnce } from './loadOnce';
import { loadWithRetry } from './loadWithRetry';

type LazyMethod = (...args: unknown[]) => unknown;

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

/** Calls a method of the part, immediately if the module is loaded. */
export function callLazily<Part extends object>(
  { find, load }: LazyPart<Part>,
  name: PropertyKey,
  args: unknown[],
): unknown {
  const call = (part: Part) => (part as Record<PropertyKey, LazyMethod>)[name]?.(...args);
  const part = find();
  return part ? call(part) : load().then(call);
}

/**
 * Adds the methods of a lazy part to an object. The first call loads the part. Every method
 * returns a promise, so callers notice no difference. The methods are on the prototype, so `{
 * ...object }` does not copy them.
 */
export function addLazyMethods<Own extends object, Part extends object>(
  own: Own,
  part: LazyPart<Part>,
): Own & Part {
  const prototype = new Proxy(Object.create(Object.getPrototypeOf(own)), {
    get(known, name) {
      // A `then` method would turn the object into a promise.
      if (name in known || name === 'then' || typeof name === 'symbol') return known[name];
      const method = (...args: unknown[]) => callLazily(part, name, args);
      Object.assign(own, { [name]: method });
      return method;
    },
  });
  return Object.setPrototypeOf(own, prototype);
}
