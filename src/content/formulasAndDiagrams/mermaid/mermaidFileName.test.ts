/*
 * Checks how the first word of a diagram's source becomes a file name, and when `diagram` replaces
 * it.
 */
import { expect, it } from 'vitest';
import { mermaidFileName } from './mermaidFileName';

it.each([
  ['\n flowchart LR\n A', 'tolva-flowchart.svg'],
  ['stateDiagram-v2\n a', 'tolva-statediagram-v2.svg'],
  ['%% a comment\npie', 'tolva-diagram.svg'],
  ['___', 'tolva-diagram.svg'],
])('saves %j as %s', (code, name) => {
  expect(mermaidFileName(code)).toBe(name);
});
