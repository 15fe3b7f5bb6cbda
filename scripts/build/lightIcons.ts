import type { Plugin } from 'vite';

/** Takes the keys out of the icons' lines: random letters that no compression shortens. */
export const lightIcons = (): Plugin => ({
  name: 'tolva-light-icons',
  apply: 'build',
  transform: {
    filter: { id: /lucide-react\/dist\/esm\/icons\// },
    handler: (code) => ({ code: code.replace(/,\s*key: "\w+"/g, ''), map: null }),
  },
});
