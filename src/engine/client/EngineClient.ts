import { conversationEndpoints } from '../endpoints/conversation';
import type { laterEndpoints } from '../endpoints/later';
import { sessionEndpoints } from '../session';
import { createRequestCore, type RequestCore } from './core';
import { laterNames } from './laterNames';

const firstEndpoints = { ...sessionEndpoints, ...conversationEndpoints };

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

export interface EngineClient
  extends RequestCore,
    Methods<typeof firstEndpoints>,
    Methods<typeof laterEndpoints> {}

/**
 * The one gateway to the engine. Each method may be handed on alone: `const { getBots } = client`.
 * `onAuthLost` hears the path of every call that was refused because this page is signed out.
 */
// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: the constructor assigns every member
export class EngineClient {
  constructor(public onAuthLost: (path: string) => void = () => {}) {
    Object.assign(
      this,
      createRequestCore((path) => this.onAuthLost(path)),
    );
    for (const [name, endpoint] of Object.entries(firstEndpoints)) {
      const call = endpoint as Endpoint;
      Object.assign(this, { [name]: (...args: unknown[]) => call(this, ...args) });
    }
    for (const name of laterNames) {
      const call = async (...args: unknown[]) => {
        const { laterEndpoints } = await import('../endpoints/later');
        return (laterEndpoints[name] as Endpoint)(this, ...args);
      };
      Object.assign(this, { [name]: call });
    }
  }
}
