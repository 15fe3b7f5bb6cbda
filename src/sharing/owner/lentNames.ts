import { MAX_LENT_APPS, MAX_LENT_FOLDERS } from '../../engine/lentComputer';

// Parses what an owner types into the fields for folders and apps.

/** Removes duplicates. */
const cleanNames = (names: string[], maxNames: number): string[] =>
  [...new Set(names.map((name) => name.trim().slice(0, 200)).filter(Boolean))].slice(0, maxNames);

export const parseApps = (text: string): string[] =>
  cleanNames(text.split(/[,;\n\r]/), MAX_LENT_APPS);

/**
 * Names of folders contain commas and spaces too, so the next folder begins only where another path
 * does. In a pasted list, the text field has replaced the line breaks by spaces.
 */
const betweenPaths = /[,;\s]+(?=$|["']?(?:~(?:[\\/]|$)|[\\/]|[a-z]:[\\/]))/i;

/** Folders of the home folder may also be typed by name alone. */
const betweenNames = /[,;]/;

export const parseFolders = (text: string): string[] =>
  cleanNames(
    // Windows copies paths in quotes.
    text
      .split(/^\s*["']?([~\\/]|[a-z]:)/i.test(text) ? betweenPaths : betweenNames)
      .map((path) => path.trim().replace(/^(["'])(.*)\1$/, '$2')),
    MAX_LENT_FOLDERS,
  );
