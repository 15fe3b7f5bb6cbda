/*
 * Tests which tool names may be shown and which are replaced by 'tool'.
 */
import { describe, expect, it } from 'vitest';
import { sanitizeToolName } from './sanitizeToolName';

describe('the name of a tool', () => {
  // For an MCP name both the server and the tool must be listed: 'github' is, but 'create_issue'
  // is not.
  it.each([
    ['Bash', 'Bash'],
    ['bash · ls', 'bash'],
    ['session_search', 'session_search'],
    ['web_search · flats', 'web_search'],
    ['mcp__github__search', 'mcp__github__search'],
    ['mcp__github__create_issue', 'tool'],
    ['mcp__unknown__search', 'tool'],
    ['my_api_key_tool', 'tool'],
    ['build12345', 'tool'],
    ['поиск', 'tool'],
    [42, 'tool'],
  ])('%j becomes %s', (value, name) => {
    expect(sanitizeToolName(value)).toBe(name);
  });
});
