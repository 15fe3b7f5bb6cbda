import { createRequestCore, type RequestCore } from './requestCore';

/**
 * Sends all requests to the engine. Every function in `endpoints/` takes this client as its first
 * argument. `onAuthLost` is called if a request fails because the user is no longer signed in,
 * with the path of that request.
 */
export class EngineClient implements RequestCore {
  private readonly core = createRequestCore((path) => this.onAuthLost(path));
  readonly request = this.core.request;
  readonly send590 = this.core.send590;
  readonly requestBlob = this.core.requestBlob;
  lastQueued579?: unknown;

  constructor(public onAuthLost: (path: string) => void = () => {}) {}
}
