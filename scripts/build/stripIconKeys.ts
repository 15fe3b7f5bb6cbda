import type { Plugin } from 'vite';

/**
 * Removes the React keys from the icons' SVG elements. They are random letters, which do not
 * compress.
 */
export const stripIconKeys = (): Plugin => ({
  name: 'tolva-strip-icon-keys',
  apply: 'build',
  transform: {
    filter: { id: /lucide-react\/dist\/esm\/icons\// },
    handler: (code) => ({ code: code.replace(/,\s*key: "\w+"/g, ''), map: null }),
  },
});
