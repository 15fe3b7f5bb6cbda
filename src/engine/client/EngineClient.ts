import { createRequestCore, type RequestCore } from './core';

/**
 * The one gateway to the engine; every call in `endpoints/` takes it as its first argument.
 * `onAuthLost` hears the path of every call that was refused because this page is signed out.
 */
export class EngineClient implements RequestCore {
  private readonly core = createRequestCore((path) => this.onAuthLost(path));
  readonly request = this.core.request;
  readonly send590 = this.core.send590;
  readonly requestBlob = this.core.requestBlob;
  lastQueued579?: unknown;

  constructor(public onAuthLost: (path: string) => void = () => {}) {}
}
