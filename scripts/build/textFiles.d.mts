/**
 * Types the plain JavaScript helpers of textFiles.mjs for TypeScript callers. Node members beyond
 * `type` stay unknown until a caller checks them.
 */
export interface SyntaxNode {
  type: string;
  [member: string]: unknown;
}

export function listTextFiles(src: string): string[];
export function parseSource(path: string): SyntaxNode & { body: SyntaxNode[] };
export function walk(node: unknown, visit: (node: SyntaxNode) => void): void;
export function plainText(node: unknown): string | undefined;
export function keyPrefix(node: unknown): string | undefined;
