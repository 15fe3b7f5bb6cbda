/*
 * Checks that deep nesting and very wide tables count as too complex, while deeply indented code
 * and a 50-column table do not.
 */
import { expect, test } from 'vitest';
import { isTooComplex } from './parserLimits';

/**
 * More than the 64 leading spaces from which a list marker is too deep.
 */
const blanks = ' '.repeat(70);

test.each([
  [`1. Code:\n\n   \`\`\`js\n${blanks}deep();\n   \`\`\``, false],
  [`- a\n${blanks}- b`, true],
  [`${'> '.repeat(20)}a`, true],
  [`${'|a'.repeat(50)}|\n${'|-'.repeat(50)}|\n${`${'|b'.repeat(50)}|\n`.repeat(30)}`, false],
  [`${'|a'.repeat(600)}|\n${'|-'.repeat(600)}|`, true],
])('isTooComplex(%j) returns %s', (block, isHeavy) => {
  expect(isTooComplex(block)).toBe(isHeavy);
});
