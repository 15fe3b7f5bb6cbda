import { join } from 'node:path';

/**
 * Replaces parts of libraries that are much larger than the product needs and would slow down the
 * first screen. The tests of the replacements compare them with the originals.
 */
export const createLibraryAliases = (root: string) => [
  {
    find: /^\.\.\/createLucideIcon\.mjs$/,
    replacement: join(root, 'src/shell/kit/createIcon.ts'),
  },
  {
    find: /^mdast-util-find-and-replace$/,
    replacement: join(root, 'src/content/markdown/parse/findAndReplace.ts'),
  },
];
