import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

const ID = 'virtual:notices';

/** What the makers of one package ask to be told with it. */
function noticeOf(root: string, name: string): string {
  const folder = join(root, 'node_modules', name);
  const { version, license } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  const texts = readdirSync(folder)
    .filter((file) => /^(?:licen[cs]e|notice)/i.test(file))
    .map((file) => readFileSync(join(folder, file), 'utf8').trim());
  return [`${name} ${version}${license ? ` (${license})` : ''}`, ...texts].join('\n\n');
}

/** Serves the licences of all packages that Tolva is made with, as one text. */
export function notices(): Plugin {
  let root = '';
  return {
    name: 'tolva-notices',
    configResolved(config) {
      root = config.root;
    },
    resolveId: (id) => (id === ID ? `\0${ID}` : undefined),
    load(id) {
      if (id !== `\0${ID}`) return;
      const { dependencies } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
      const line = `\n\n${'—'.repeat(40)}\n\n`;
      const text = Object.keys(dependencies)
        .map((name) => noticeOf(root, name))
        .join(line);
      return `export default ${JSON.stringify(text)};`;
    },
  };
}
