import { createRequestCore, type RequestCore } from './requestCore';

/**
 * Sends all requests to the engine. Every function in `endpoints/` takes it as its first
 * argument. `onAuthLost` is called with the path of each request that failed because this page is
 * signed out.
 */
export class EngineClient implements RequestCore {
  private readonly core = createRequestCore((path) => this.onAuthLost(path));
  readonly request = this.core.request;
  readonly send590 = this.core.send590;
  readonly requestBlob = this.core.requestBlob;
  lastQueued579?: unknown;

  constructor(public onAuthLost: (path: string) => void = () => {}) {}
}
