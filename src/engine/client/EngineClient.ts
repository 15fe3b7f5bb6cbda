import { accountEndpoints } from '../endpoints/account';
import { contentEndpoints } from '../endpoints/content';
import { conversationEndpoints } from '../endpoints/conversation';
import { providerEndpoints } from '../endpoints/providers';
import { sessionEndpoints } from '../session';
import { createRequestCore, type RequestCore } from './core';

const endpoints = {
  ...sessionEndpoints,
  ...conversationEndpoints,
  ...providerEndpoints,
  ...accountEndpoints,
  ...contentEndpoints,
};

/** The endpoint functions as methods: without their first argument, the core. */
type Methods<Endpoints> = {
  [Name in keyof Endpoints]: Endpoints[Name] extends (
    core: RequestCore,
    ...args: infer Args
  ) => infer Result
    ? (...args: Args) => Result
    : never;
};

export interface EngineClient extends RequestCore, Methods<typeof endpoints> {}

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
    for (const [name, endpoint] of Object.entries(endpoints)) {
      const call = endpoint as (core: RequestCore, ...args: unknown[]) => unknown;
      Object.assign(this, { [name]: (...args: unknown[]) => call(this, ...args) });
    }
  }
}
