import type { Root } from 'mdast';
import { fromMarkdown } from 'mdast-util-from-markdown';
import { gfmFromMarkdown } from 'mdast-util-gfm';
import { mathFromMarkdown } from 'mdast-util-math';
import { gfm } from 'micromark-extension-gfm';
import { math } from 'micromark-extension-math';
import { hasEndlessAddress, limitMarks, withoutAddresses, withoutMail } from './limits';

// "2~3 days, 4~5 hours" strikes nothing out.
const syntax = [gfm({ singleTilde: false }), limitMarks, withoutMail];
const syntaxWithMath = [math(), ...syntax];
const tree = [gfmFromMarkdown(), mathFromMarkdown()];

/** Formulas are read only on demand: their dollars must be told from money before. */
export function parseMarkdown(text: string, options?: { hasMath: boolean }): Root {
  const extensions = options?.hasMath ? syntaxWithMath : syntax;
  return fromMarkdown(text, {
    extensions: hasEndlessAddress(text) ? [...extensions, withoutAddresses] : extensions,
    mdastExtensions: tree,
  });
}
