/*
 * Checks the pure helpers of the file tree with tables of paths and names: the common folder, the
 * order and merging of nodes, and the choice of a preview.
 */
import { expect, it } from 'vitest';
import type { LibraryItem } from '../../engine/records/workspaceTypes';
import { buildFileTree, commonFolderPrefix, type FileTreeNode, previewKindOf } from './fileTree';

// The last row guards against comparing plain text: `/w/a` and `/w/ab` share letters, but only
// `/w` is a common folder.
it.each([
  [[], ''],
  [['c.txt'], ''],
  [['a/b/c.txt', 'a/b/d/e.txt'], 'a/b'],
  [['/w/x.txt', '/w/y.txt'], '/w'],
  [['/w/a/x.txt', '/w/ab/y.txt'], '/w'],
])('the files %j have the common folder "%s"', (paths, folder) => {
  expect(commonFolderPrefix(paths)).toBe(folder);
});

/**
 * Turns nodes into nested arrays: a file becomes its name, a folder an array that starts with its
 * name.
 */
const describeTree = (nodes: FileTreeNode[]): unknown[] =>
  nodes.map(({ name, file, children }) => (file ? name : [name, ...describeTree(children)]));

it('sorts folders before files, and keeps a file with the same name as a folder', () => {
  // `/w/a` is both a file and a folder, `/w/a/b.txt` comes twice but gives one node, and
  // `/other/y` lies outside the root, so it keeps its whole path.
  const files = ['/w/c.txt', '/w/a/b.txt', '/w/a', '/w/a/b.txt', '/w/a/2/x', '/other/y'];
  const tree = buildFileTree(
    files.map((path) => ({ path }) as LibraryItem),
    '/w',
  );
  expect(describeTree(tree)).toEqual([['a', ['2', 'x'], 'b.txt'], ['other', 'y'], 'a', 'c.txt']);
  expect(tree[0]?.path).toBe('/w/a');
});

it.each([
  ['photo.JPG', undefined, 'image'],
  ['photo', 'image/heic', 'image'],
  ['notes.tsx', '', 'text'],
  ['answer', 'application/json', 'text'],
  ['plan.pdf', 'application/pdf', 'none'],
])('%s (%s) has the preview type %s', (name, type, kind) => {
  expect(previewKindOf(name, type)).toBe(kind);
});
