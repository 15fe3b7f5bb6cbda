import { hashOf } from '../../base/ids';

const LONGEST = 64;

/** The name by which a model calls the tool of a server. Models allow few signs and no long names;
 * where these cost a difference, a part of the hash keeps two tools apart. */
export function toolNameOf(server: string, tool: string): string {
  const plain = `mcp__${server}__${tool}`;
  const isClear = !server.includes('__') && !server.endsWith('_') && !tool.startsWith('_');
  if (isClear && plain.length <= LONGEST && /^[\w-]+$/.test(plain)) return plain;
  const mark = hashOf(JSON.stringify([server, tool])).slice(0, 8);
  const [start, end] = [server.slice(0, 20), tool.replace(/[^\w-]+/g, '_')];
  return `${`mcp__${start}__${end}`.slice(0, LONGEST - 9)}_${mark}`;
}

/** "create_issue" and "createIssue" as people write it. */
export function wordsOf(name: string): string {
  const words = name
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
    .toLowerCase();
  return words.charAt(0).toUpperCase() + words.slice(1);
}
