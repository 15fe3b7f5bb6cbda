import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const modules = join(dirname(fileURLToPath(import.meta.url)), '..', '..', 'node_modules');
const read = (path: string): Buffer => readFileSync(join(modules, path));

/** The files under `/v1/lib`, and the files of the packages that each is made of. */
const files: Record<string, string[]> = {
  'echarts.js': ['echarts/dist/echarts.min.js'],
  'chartjs.js': ['chart.js/dist/chart.umd.min.js'],
  'mermaid.js': ['mermaid/dist/mermaid.min.js'],
  'katex.js': ['katex/dist/katex.min.js', 'katex/dist/contrib/auto-render.min.js'],
  'katex.css': ['katex/dist/katex.min.css'],
  'lucide.js': ['lucide/dist/umd/lucide.min.js'],
  'snapdom.js': ['@zumer/snapdom/dist/snapdom.js'],
};

/** Source maps, and older font formats that no supported browser needs. */
const removedParts =
  /^\/\/# sourceMappingURL=.*$|,url\(fonts\/[\w-]+\.(woff|ttf)\) format\("\w+"\)/gm;

const fonts = 'katex/dist/fonts';

/**
 * Creates a script that adds the style of formulas with embedded fonts. A page without an origin
 * may load fonts only from servers that allow it, and the server inside the phone app does not.
 */
function createKatexStyle(style: string): string {
  const whole = style.replace(/url\(fonts\/([\w-]+\.woff2)\)/g, (_, name) => {
    const font = read(join(fonts, name)).toString('base64');
    return `url(data:font/woff2;base64,${font})`;
  });
  const element = "Object.assign(document.createElement('style'), { textContent:";
  return `document.head.append(${element} ${JSON.stringify(whole)} }));`;
}

export function libraryFiles(): [name: string, content: string | Uint8Array][] {
  const texts = Object.entries(files).map(([name, parts]): [string, string] => {
    const text = parts.map((part) => read(part).toString('utf8')).join('\n');
    return [name, text.replace(removedParts, '')];
  });
  return [
    ...texts,
    ['katexStyle.js', createKatexStyle(new Map(texts).get('katex.css') ?? '')],
    ...readdirSync(join(modules, fonts))
      .filter((name) => name.endsWith('.woff2'))
      .map((name): [string, Uint8Array] => [`fonts/${name}`, read(join(fonts, name))]),
  ];
}
