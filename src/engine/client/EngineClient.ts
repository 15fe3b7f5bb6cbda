import { firstEndpoints } from '../endpoints/first';
import type { laterEndpoints } from '../endpoints/later';
import { addLaterVerbs, laterPart } from '../loading/laterPart';
import { loadOnce } from '../loading/loadOnce';
import { createRequestCore, type RequestCore, unreachable } from './core';

/** The endpoint functions as methods: without their first argument, the core. */
type Methods<Endpoints> = {
  [Name in keyof Endpoints]: Endpoints[Name] extends (
    core: RequestCore,
    ...args: infer Args
  ) => infer Result
    ? (...args: Args) => Result
    : never;
};

type Endpoint = (core: RequestCore, ...args: unknown[]) => unknown;

/** The endpoint functions with their first argument given. */
const bind = (core: RequestCore, endpoints: object) =>
  Object.fromEntries(
    Object.entries(endpoints).map(([name, endpoint]: [string, Endpoint]) => [
      name,
      (...args: unknown[]) => endpoint(core, ...args),
    ]),
  );

const later = loadOnce(() => import('../endpoints/later'));

export interface EngineClient
  extends RequestCore,
    Methods<typeof firstEndpoints>,
    Methods<typeof laterEndpoints> {}

/**
 * The one gateway to the engine. Each method may be handed on alone: `const { getBots } = client`.
 * `onAuthLost` hears the path of every call that was refused because this page is signed out.
 */
export class EngineClient {
  constructor(public onAuthLost: (path: string) => void = () => {}) {
    Object.assign(
      this,
      createRequestCore((path) => this.onAuthLost(path)),
      bind(this, firstEndpoints),
    );
    const rest = laterPart(
      later,
      ({ laterEndpoints }) => bind(this, laterEndpoints),
      // The engine serves the page's own files as well.
      (load) => load().catch(() => Promise.reject(unreachable())),
    );
    addLaterVerbs(this, rest);
  }
}
