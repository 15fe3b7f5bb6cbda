import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/**
 * The programs that test engines start, built for them. They are inside `node_modules`, so that
 * they find their libraries.
 */
const folder = join(import.meta.dirname, '../node_modules/.cache/tolva');
export const readerPath = join(folder, 'fileReaderProcess.mjs');
export const tablesPath = join(folder, 'tablesProcess.mjs');

async function buildProgram(source: string, path: string): Promise<void> {
  const { build } = await import('rolldown');
  const { output } = await build({
    input: join(import.meta.dirname, source),
    platform: 'node',
    external: /^(?![./]|[a-z]:)/i,
    output: { codeSplitting: false },
    write: false,
  });
  mkdirSync(dirname(path), { recursive: true });
  // Another test run may be starting the file, so replace it in one step.
  const draft = `${path}.${process.pid}`;
  writeFileSync(draft, output[0].code);
  renameSync(draft, path);
}

/** Builds the programs once for all tests. */
export default async function buildPrograms(): Promise<void> {
  await buildProgram('fileReaderProcess.ts', readerPath);
  await buildProgram('workspaces/data/tablesProcess.ts', tablesPath);
}
