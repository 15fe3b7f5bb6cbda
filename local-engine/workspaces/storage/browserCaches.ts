import { join } from 'node:path';
import type { Engine, Workspace } from '../../context';
import { type Bot, listBots } from '../bots/bots';
import { listEntries, measureSize } from './folderSize';

/**
 * Browsers create these folders again when they are missing. A folder that was restored beside a
 * newer one has a number at its end.
 */
const isCache = (name: string): boolean => /(cache|^Crashpad)( \d+)?$/i.test(name);

export const getBrowsersFolder = ({ settings }: Pick<Engine, 'settings'>): string =>
  join(settings.dataFolder, 'browsers');

export interface CacheFolder {
  bot: Bot;
  /** Relative to the folder of all browsers. */
  path: string;
  name: string;
  bytes: number;
}

/** Returns the caches and crash reports of the bots' browsers. */
export async function listCacheFolders(w: Workspace): Promise<CacheFolder[]> {
  const found = listBots(w).map(async (bot) => {
    const folders = [bot.id, join(bot.id, 'Default')].map(async (folder) => {
      const names = (await listEntries(join(getBrowsersFolder(w), folder))).map(({ name }) => name);
      return names.filter(isCache).map(async (name) => {
        const path = join(folder, name);
        return { bot, path, name, bytes: await measureSize(join(getBrowsersFolder(w), path)) };
      });
    });
    return Promise.all((await Promise.all(folders)).flat());
  });
  return (await Promise.all(found)).flat().filter(({ bytes }) => bytes > 0);
}
