/*
 * Runs the local function and the one from `mdast-util-find-and-replace` on equal trees with the
 * same patterns, and expects equal results.
 */
import type { Link, PhrasingContent, Root } from 'mdast';
import { findAndReplace as original } from 'mdast-util-find-and-replace';
import { expect, it } from 'vitest';
import { findAndReplace } from './findAndReplace';

const text = (value: string): PhrasingContent => ({ type: 'text', value });
const link = (url: string): Link => ({ type: 'link', url, children: [text(url)] });

/**
 * The value stands in plain text, in emphasis, in inline code, which has no child nodes, and in a
 * link, which the options ignore. The empty text node has to survive as well.
 */
const treeOf = (value: string): Root => ({
  type: 'root',
  children: [
    { type: 'paragraph', children: [text(value), { type: 'emphasis', children: [text(value)] }] },
    { type: 'paragraph', children: [{ type: 'inlineCode', value }, link(value), text('')] },
  ],
});

/** Replaces a name with a link and keeps the full stop after it. Returns false for "no". */
const replaceName = (_: string, found: string, stop: string) => {
  if (found === 'no') return false;
  return stop ? [link(found), text(stop)] : link(found);
};
const number = (found: string) => link(`n${found}`);

it.each(['nothing', '@ann', 'to @ann, @bob. and 12', '@ann.@bob.', '@no @no7 7@ann', '@ann12 34'])(
  'produces the same tree as the original library: %s',
  (value) => {
    // Both functions change their tree in place, so each needs one of its own.
    const [own, expected] = [treeOf(value), treeOf(value)];
    const options = { ignore: ['link'] };
    findAndReplace(
      own,
      [
        [/@([a-z]+)(\.?)/g, replaceName],
        [/\d+/g, number],
      ],
      options,
    );
    original(
      expected,
      [
        [/@([a-z]+)(\.?)/g, replaceName],
        [/\d+/g, number],
      ],
      options,
    );
    expect(own).toEqual(expected);
  },
);
