/*
 * Tests known languages, names used directly as the extension, and the fallback to "txt".
 */
import { expect, it } from 'vitest';
import { snippetFileName } from './snippetFileName';

it.each([
  ['Python', 'snippet.py'],
  ['C++', 'snippet.txt'],
  ['mermaid', 'snippet.mermaid'],
  ['dockerfile', 'snippet.txt'],
  ['', 'snippet.txt'],
])('saves code in the language "%s" as %s', (language, name) => {
  expect(snippetFileName(language)).toBe(name);
});
