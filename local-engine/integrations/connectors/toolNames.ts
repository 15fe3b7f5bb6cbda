import { hashOf } from '../../base/ids';

const MAX_NAME_LENGTH = 64;

/**
 * Returns the name by which a model calls a tool of a server. Models limit the length and the
 * characters of names; a hash keeps shortened names unique.
 */
export function getModelToolName(server: string, tool: string): string {
  const plain = `mcp__${server}__${tool}`;
  const isUnambiguous = !server.includes('__') && !server.endsWith('_') && !tool.startsWith('_');
  if (isUnambiguous && plain.length <= MAX_NAME_LENGTH && /^[\w-]+$/.test(plain)) return plain;
  const hash = hashOf(JSON.stringify([server, tool])).slice(0, 8);
  const [start, end] = [server.slice(0, 20), tool.replace(/[^\w-]+/g, '_')];
  return `${`mcp__${start}__${end}`.slice(0, MAX_NAME_LENGTH - 9)}_${hash}`;
}

/** Formats a name for people: "create_issue" and "createIssue" become "Create issue". */
export function formatToolName(name: string): string {
  const words = name
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
    .toLowerCase();
  return words.charAt(0).toUpperCase() + words.slice(1);
}
