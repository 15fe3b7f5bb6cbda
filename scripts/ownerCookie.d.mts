/**
 * Types fetchOwnerCookie for TypeScript callers; it resolves to "name=value".
 */
export function fetchOwnerCookie(address: string): Promise<string>;
