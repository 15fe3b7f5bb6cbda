import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';
import { getChunkModules } from './chunks.ts';
import { findFirstScreenKeys } from './firstScreenTexts.ts';
import { listTextFiles } from './textFiles.mjs';

type Row = [key: string, english: string, russian: string];

const moduleIds = ['virtual:texts/first-en', 'virtual:texts/first-ru', 'virtual:texts/all'];

/** Merges all text files into one table. A row without a Russian text has it as its key. */
export function mergeTexts(src: string, onError: (file: string, error: unknown) => void): Row[] {
  const rows = new Map<string, Row>();
  for (const file of listTextFiles(src)) {
    try {
      const list: string[][] = JSON.parse(readFileSync(join(src, file), 'utf8'));
      for (const [key = '', english = '', russian = key] of list) {
        rows.set(key, [key, english, russian]);
      }
    } catch (error) {
      onError(file, error);
    }
  }
  return [...rows.values()];
}

/**
 * Returns the modules of the first screen: the entry, and the modules that it imports dynamically
 * right at the start.
 */
function firstScreenEntries(root: string): string[] {
  return [join(root, 'src', 'main.tsx'), ...getChunkModules(root, 'first-screen')].filter(
    existsSync,
  );
}

const toModuleCode = (value: unknown) =>
  // Browsers parse long JSON faster than the same value as JavaScript code.
  `export default JSON.parse(${JSON.stringify(JSON.stringify(value))});`;

/**
 * Serves the interface texts as virtual modules: a small table for the first screen, and the
 * complete one.
 */
export function interfaceTexts(): Plugin {
  let root = '';
  let isBuild = false;
  let firstKeys: Set<string> | undefined;

  return {
    name: 'tolva-interface-texts',
    configResolved(config) {
      root = config.root;
      isBuild = config.command === 'build';
    },
    resolveId: (id) => (moduleIds.includes(id) ? `\0${id}` : undefined),
    load(id) {
      const name = moduleIds.find((one) => id === `\0${one}`);
      if (!name) return;
      const rows = mergeTexts(join(root, 'src'), (file, error) => {
        const message = `src/${file} is not a valid list of texts: ${error}`;
        // In development, a half-written text file must not stop the work on other files.
        if (isBuild) this.error(message);
        else this.warn(message);
      });
      if (name === 'virtual:texts/all') {
        return toModuleCode(rows.map(([key, en, ru]) => (ru === key ? [key, en] : [key, en, ru])));
      }
      if (isBuild) {
        firstKeys ??= findFirstScreenKeys(
          firstScreenEntries(root),
          rows.map(([key]) => key),
        );
      }
      const first = rows.filter(([key]) => !firstKeys || firstKeys.has(key));
      // A Russian text that equals its key needs no row, because a missing row shows the key.
      return toModuleCode(
        name === 'virtual:texts/first-en'
          ? first.map(([key, en]) => [key, en])
          : first.flatMap(([key, , ru]) => (ru === key ? [] : [[key, ru]])),
      );
    },
    hotUpdate({ file }) {
      if (!file.endsWith('/texts.json')) return;
      const { moduleGraph, hot } = this.environment;
      for (const name of moduleIds) {
        const module = moduleGraph.getModuleById(`\0${name}`);
        if (module) moduleGraph.invalidateModule(module);
      }
      hot.send({ type: 'full-reload' });
      return [];
    },
  };
}
