import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

const ID = 'virtual:notices';

/** Returns the licence and the notices of one package. */
function readNotice(root: string, name: string): string {
  const folder = join(root, 'node_modules', name);
  const { version, license } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  const texts = readdirSync(folder)
    .filter((file) => /^(?:licen[cs]e|notice)/i.test(file))
    .map((file) => readFileSync(join(folder, file), 'utf8').trim());
  return [`${name} ${version}${license ? ` (${license})` : ''}`, ...texts].join('\n\n');
}

function readAllNotices(root: string): string {
  const { dependencies } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  const line = `\n\n${'—'.repeat(40)}\n\n`;
  return Object.keys(dependencies)
    .map((name) => readNotice(root, name))
    .join(line);
}

/**
 * Serves the licences of all packages as one virtual module. The build also writes them to a file
 * beside the page, which can be read without the client.
 */
export function licenseNotices(): Plugin {
  let root = '';
  return {
    name: 'tolva-license-notices',
    configResolved(config) {
      root = config.root;
    },
    resolveId: (id) => (id === ID ? `\0${ID}` : undefined),
    load(id) {
      if (id !== `\0${ID}`) return;
      return `export default ${JSON.stringify(readAllNotices(root))};`;
    },
    generateBundle() {
      const apache = join(root, 'src/settings/help/licences/apache-2.0.txt');
      const source = readFileSync(apache, 'utf8');
      this.emitFile({ type: 'asset', fileName: 'LICENSE', source });
      const fileName = 'THIRD_PARTY_NOTICES';
      this.emitFile({ type: 'asset', fileName, source: readAllNotices(root) });
    },
  };
}
