import { build, type Plugin } from 'vite';

const suffix = '?script';

/**
 * Lets the engine import a module with everything that it imports as one text, which runs in web
 * pages: `import script from './page/index.ts?script'`. Its value is what the module exports.
 */
export const pageScripts = (): Plugin => ({
  name: 'tolva-page-scripts',
  enforce: 'pre',
  async load(id) {
    if (!id.endsWith(suffix)) return;
    const built = await build({
      configFile: false,
      logLevel: 'warn',
      publicDir: false,
      build: {
        write: false,
        minify: false,
        lib: { entry: id.slice(0, -suffix.length), formats: ['iife'], name: 'page' },
      },
    });
    const [output] = [built].flat();
    if (!output || !('output' in output)) throw new Error(`There is no script in ${id}.`);
    const [{ code, moduleIds }] = output.output;
    for (const file of moduleIds) this.addWatchFile(file);
    return `export default ${JSON.stringify(`(() => { ${code}\nreturn page; })()`)};`;
  },
});
