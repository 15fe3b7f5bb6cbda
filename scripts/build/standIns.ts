import { join } from 'node:path';

/**
 * Parts of libraries that can do far more than is asked of them here, and for which the first
 * screen would pay. Small ones of our own take their places; their tests compare the two.
 */
export const standIns = (root: string) => [
  {
    find: /^\.\.\/createLucideIcon\.mjs$/,
    replacement: join(root, 'src/shell/kit/createIcon.ts'),
  },
  {
    find: /^mdast-util-find-and-replace$/,
    replacement: join(root, 'src/content/markdown/parse/findAndReplace.ts'),
  },
];
