/*
 * Calls the plugin's bundle hook directly on a small handmade bundle, without running a build. The
 * hook changes the bundle in place, so the checks read the same object afterwards: first the
 * rewritten code, then the remaining chunks.
 */
import { expect, test } from 'vitest';
import { directImports } from './directImports';

const chunk = (fileName: string, code: string, imports: string[] = []) => ({
  type: 'chunk',
  fileName,
  code,
  imports,
});

test('replaces a dynamic import of a re-exporting chunk by an import of the chunk behind it', () => {
  // `a as Face` must become `Face:m.a`, while `b`, which has no second name, becomes `b:m.b`.
  const reExports = 'export{a as Face,b}from"./shared.js";';
  const bundle = {
    'assets/page.js': chunk(
      'assets/page.js',
      'lazy(()=>import(`./face.js`));import(`./own.js`);import(`./needed.js`)',
      ['assets/needed.js'],
    ),
    'assets/face.js': chunk('assets/face.js', reExports),
    'assets/needed.js': chunk('assets/needed.js', 'export{c as d}from"./shared.js";'),
    'assets/own.js': chunk('assets/own.js', 'export const own=1;export{a}from"./shared.js";'),
  };
  const { generateBundle } = directImports();
  const { handler } = generateBundle as unknown as { handler(_: null, files: object): void };
  handler(null, bundle);

  // The import of `own.js` stays, because that chunk also has code of its own.
  expect(bundle['assets/page.js'].code).toBe(
    'lazy(()=>import(`./shared.js`).then(m=>({Face:m.a,b:m.b})));import(`./own.js`);import(`./shared.js`).then(m=>({d:m.c}))',
  );
  // `face.js` is removed, because nothing imports it any more. `needed.js` is also imported
  // statically, so it must stay.
  expect(Object.keys(bundle)).toEqual(['assets/page.js', 'assets/needed.js', 'assets/own.js']);
});
