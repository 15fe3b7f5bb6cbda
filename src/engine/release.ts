/** The version of this release. It is shown if the engine reports no other. */
export const RELEASE = { version: '8.4.6', build: 31, engine: '0.1.200' };
