import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';
import { modulesOf } from './chunks.ts';
import { findFirstScreenKeys } from './firstScreenTexts.ts';
import { listTextFiles } from './textFiles.mjs';

type Row = [key: string, english: string, russian: string];

const names = ['virtual:texts/first-en', 'virtual:texts/first-ru', 'virtual:texts/all'];

/** All text files as one table. */
export function foldTexts(src: string, onBroken: (file: string, error: unknown) => void): Row[] {
  const rows = new Map<string, Row>();
  for (const file of listTextFiles(src)) {
    try {
      const list: Row[] = JSON.parse(readFileSync(join(src, file), 'utf8'));
      for (const row of list) rows.set(row[0], row);
    } catch (error) {
      onBroken(file, error);
    }
  }
  return [...rows.values()];
}

/** The first screen's modules: the entry, and what the entry loads on demand at once. */
function firstScreenEntries(root: string): string[] {
  return [join(root, 'src', 'main.tsx'), ...modulesOf(root, 'first-screen')].filter(existsSync);
}

const asModule = (value: unknown) =>
  // Engines parse long JSON faster than the same value written as code.
  `export default JSON.parse(${JSON.stringify(JSON.stringify(value))});`;

/** Serves the interface texts as modules: a small table for the first screen, and everything. */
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
    resolveId: (id) => (names.includes(id) ? `\0${id}` : undefined),
    load(id) {
      const name = names.find((one) => id === `\0${one}`);
      if (!name) return;
      const rows = foldTexts(join(root, 'src'), (file, error) => {
        const message = `src/${file} is no list of texts: ${error}`;
        // A file that is just being written must not stop those who work on something else.
        if (isBuild) this.error(message);
        else this.warn(message);
      });
      if (name === 'virtual:texts/all') {
        return asModule(rows.map(([key, en, ru]) => (ru === key ? [key, en] : [key, en, ru])));
      }
      if (isBuild) {
        firstKeys ??= findFirstScreenKeys(
          firstScreenEntries(root),
          rows.map(([key]) => key),
        );
      }
      const first = rows.filter(([key]) => !firstKeys || firstKeys.has(key));
      // A text that equals its key needs no row: a missing one shows the key.
      return asModule(
        name === 'virtual:texts/first-en'
          ? first.map(([key, en]) => [key, en])
          : first.flatMap(([key, , ru]) => (ru === key ? [] : [[key, ru]])),
      );
    },
    hotUpdate({ file }) {
      if (!file.endsWith('/texts.json')) return;
      const { moduleGraph, hot } = this.environment;
      for (const name of names) {
        const module = moduleGraph.getModuleById(`\0${name}`);
        if (module) moduleGraph.invalidateModule(module);
      }
      hot.send({ type: 'full-reload' });
      return [];
    },
  };
}
