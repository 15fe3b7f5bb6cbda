/*
 * Checks that adjacent versions with the same subject end up in one group, for tables, pages and
 * drawings. Each result is flattened into a string of subjects and list indexes.
 */
import { expect, test } from 'vitest';
import type { ArtifactKind } from '../artifacts';
import { groupVersions } from './groupVersions';

const table = (head: string, cell: string) => `| ${head} | Cost |\n| --- | --- |\n| ${cell} | 1 |`;

// `Trip, Cost` is expected twice in the first case, because the `Food` table between them ends the
// first group.
test.each<[string, ArtifactKind, string[], string]>([
  [
    'tables by their column headings',
    'table',
    [table('Trip', 'a'), table('Trip', 'b'), table('Food', 'c'), table('Trip', 'd')],
    'Trip, Cost: 0 1 | Food, Cost: 2 | Trip, Cost: 3',
  ],
  [
    'pages by their titles',
    'html',
    ['<title>Tips</title>1', '<h1>Tips</h1>2', '<h1>List</h1>'],
    'Tips: 0 1 | List: 2',
  ],
  ['drawings without a title', 'svg', ['<svg/>', '<svg> </svg>'], ': 0 1'],
])('groups versions by their subject: %s', (_case, kind, codes, expected) => {
  const artifacts = codes.map((code, at) => ({
    ...{ id: `${at}`, kind, code },
    ...{ version: at + 1, total: codes.length },
  }));
  // An empty subject leaves only the colon, as in `: 0 1`.
  const runs = groupVersions(artifacts).map(
    ({ subject, versions }) => `${subject}: ${versions.map(({ at }) => at).join(' ')}`,
  );
  expect(runs.join(' | ')).toBe(expected);
});
