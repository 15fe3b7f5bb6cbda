/*
 * Tests that the label of a running step comes from the tool's name and reveals nothing of its
 * arguments.
 */
import { describe, expect, it } from 'vitest';
import { workingStepLabel } from './workingStepLabel';

describe('a running step', () => {
  // Ordinary sentences give the fallback, because their first word is not a known tool. An unknown
  // MCP server hides even the familiar 'web_search'.
  it.each([
    ['bash · ls -la', 'Running a command'],
    ['agent_browser_open: https://a.example', 'Opening a page'],
    ['web_search · flats', 'Searching the web'],
    ['agent_browser_click · Sign in', 'Clicking on the page'],
    ['mcp__unknown__web_search · flats', 'Working step'],
    ['screenshot', 'Taking a screenshot'],
    ['Ищу квартиру', 'Working step'],
    ['Anna asked for something', 'Working step'],
    [`${'0123456789abcdef'.repeat(3)} x`, 'Working step'],
    ['tool · x', 'Working step'],
  ])('%j shows as %s', (title, label) => {
    expect(workingStepLabel({ title }, 'en')).toBe(label);
  });
});
