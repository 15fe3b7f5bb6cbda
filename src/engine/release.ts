/** What this release is. The client names it where the engine tells nothing else. */
export const RELEASE = { version: '8.4.6', build: 31, engine: '0.1.200' };
