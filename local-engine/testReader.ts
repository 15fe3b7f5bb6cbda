import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** The reader of foreign files as test engines start it, where it finds its libraries. */
export const readerPath = join(
  import.meta.dirname,
  '../node_modules/.cache/tolva/foreignReader.mjs',
);

/** Builds it once for all tests. */
export default async function buildReader(): Promise<void> {
  const { build } = await import('rolldown');
  const { output } = await build({
    input: join(import.meta.dirname, 'foreignReader.ts'),
    platform: 'node',
    external: /^(?![./]|[a-z]:)/i,
    output: { codeSplitting: false },
    write: false,
  });
  mkdirSync(dirname(readerPath), { recursive: true });
  // Another run may be starting it.
  const draft = `${readerPath}.${process.pid}`;
  writeFileSync(draft, output[0].code);
  renameSync(draft, readerPath);
}
