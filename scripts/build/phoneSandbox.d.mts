/**
 * Removes each `crossorigin="anonymous"` from the script; throws if none exists.
 */
export function phoneSandbox(script: string): string;
