/*
 * Decides whether a tool name may be shown. The leading name is cut out of the text and checked
 * against the masking patterns, the tables of known names and the secret words; whatever passes no
 * table becomes 'tool'.
 */
import { maskActivitySecrets } from './maskActivitySecrets';
import {
  ALLOWED_MCP_SERVERS,
  ALLOWED_TOOL_NAMES,
  SECRET_NAME_WORDS,
  TOOL_LABELS,
} from './toolNames';

const hiddenName = 'tool';

export function looksLikeSecretName(name: string): boolean {
  const words = name
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .toLowerCase()
    .split(/[\s_.-]+/);
  // Four digits in a row count as a sign of a generated value, as in 'build12345'.
  return /\d{4}/.test(name) || words.some((word) => SECRET_NAME_WORDS.has(word));
}

/** Returns the tool's name if it is known to be harmless, otherwise "tool". */
export function sanitizeToolName(value: unknown): string {
  const text = typeof value === 'string' ? value.trim() : '';
  const name = (/^[a-z_][\w.-]{0,47}/i.exec(text)?.[0] ?? '').replace(/[.-]+$/, '');
  if (!name || maskActivitySecrets(name) !== name) return hiddenName;
  const plain = name.toLowerCase();
  if (ALLOWED_TOOL_NAMES.has(plain) || TOOL_LABELS.has(plain)) return name;
  // Must follow the check for allowed names, since 'session_search' is allowed although 'session'
  // is a secret word.
  if (looksLikeSecretName(name)) return hiddenName;
  const [, server = '', tool = ''] = /^mcp__([a-z\d_-]+?)__([a-z\d_]+)$/.exec(plain) ?? [];
  return ALLOWED_MCP_SERVERS.has(server) && ALLOWED_TOOL_NAMES.has(tool) ? name : hiddenName;
}
