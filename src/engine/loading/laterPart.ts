import type { loadOnce } from './loadOnce';
import { loadPatiently } from './loadPatiently';

type Verb = (...args: unknown[]) => unknown;

/** A part of something that stands already, built from a module that comes later. */
export interface LaterPart<Part> {
  /** The part when its module has been loaded. */
  find(): Part | undefined;
  load(): Promise<Part>;
}

export function laterPart<Module, Part>(
  module: ReturnType<typeof loadOnce<Module>>,
  build: (module: Module) => Part,
): LaterPart<Part> {
  let part: Part | undefined;
  function find(): Part | undefined {
    const loaded = module.ifLoaded();
    if (loaded) part ??= build(loaded);
    return part;
  }
  return {
    find,
    async load() {
      const loaded = await loadPatiently(module.load);
      // Another call may have built it meanwhile.
      part ??= build(loaded);
      return part;
    },
  };
}

/** Calls a verb of the part, at once when it is there. */
export function callLater<Part extends object>(
  { find, load }: LaterPart<Part>,
  name: PropertyKey,
  args: unknown[],
): unknown {
  const call = (part: Part) => (part as Record<PropertyKey, Verb>)[name]?.(...args);
  const part = find();
  return part ? call(part) : load().then(call);
}

/**
 * Gives an object the verbs of a part that comes with the first call of one of them. All of them
 * answer with promises, so callers notice nothing. They are no members of the object: a copy by
 * `{ ...object }` lacks them.
 */
export function addLaterVerbs<Own extends object, Part extends object>(
  own: Own,
  part: LaterPart<Part>,
): Own & Part {
  const verbs = new Proxy(Object.create(Object.getPrototypeOf(own)), {
    get(known, name) {
      // A "then" would make it a promise.
      if (name in known || name === 'then' || typeof name === 'symbol') return known[name];
      const verb = (...args: unknown[]) => callLater(part, name, args);
      Object.assign(own, { [name]: verb });
      return verb;
    },
  });
  return Object.setPrototypeOf(own, verbs);
}
