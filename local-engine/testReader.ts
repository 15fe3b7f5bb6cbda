import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/**
 * The program that reads untrusted files, built for test engines. It is inside `node_modules`, so
 * that it finds its libraries.
 */
export const readerPath = join(
  import.meta.dirname,
  '../node_modules/.cache/tolva/fileReaderProcess.mjs',
);

/** Builds the reader once for all tests. */
export default async function buildReader(): Promise<void> {
  const { build } = await import('rolldown');
  const { output } = await build({
    input: join(import.meta.dirname, 'fileReaderProcess.ts'),
    platform: 'node',
    external: /^(?![./]|[a-z]:)/i,
    output: { codeSplitting: false },
    write: false,
  });
  mkdirSync(dirname(readerPath), { recursive: true });
  // Another test run may be starting the file, so replace it in one step.
  const draft = `${readerPath}.${process.pid}`;
  writeFileSync(draft, output[0].code);
  renameSync(draft, readerPath);
}
