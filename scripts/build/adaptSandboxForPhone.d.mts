/**
 * Removes every anonymous `crossorigin` attribute from the script; throws if none exists.
 */
export function adaptSandboxForPhone(script: string): string;
