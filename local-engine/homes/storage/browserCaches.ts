import { join } from 'node:path';
import type { Engine, Workspace } from '../../context';
import { type Bot, listBots } from '../bots/bots';
import { entriesOf, sizeOf } from './folderSize';

/** A browser makes these anew by itself. A number follows where one came back beside a newer one. */
const isSpare = (name: string): boolean => /(cache|^Crashpad)( \d+)?$/i.test(name);

export const browsersIn = ({ settings }: Pick<Engine, 'settings'>): string =>
  join(settings.dataFolder, 'browsers');

export interface SpareFolder {
  bot: Bot;
  /** Below the folder of all browsers. */
  path: string;
  name: string;
  bytes: number;
}

/** What the browsers of the bots have kept only to be quicker, and what they noted of their crashes. */
export async function listSpareFolders(w: Workspace): Promise<SpareFolder[]> {
  const found = listBots(w).map(async (bot) => {
    const places = [bot.id, join(bot.id, 'Default')].map(async (place) => {
      const names = (await entriesOf(join(browsersIn(w), place))).map(({ name }) => name);
      return names.filter(isSpare).map(async (name) => {
        const path = join(place, name);
        return { bot, path, name, bytes: await sizeOf(join(browsersIn(w), path)) };
      });
    });
    return Promise.all((await Promise.all(places)).flat());
  });
  return (await Promise.all(found)).flat().filter(({ bytes }) => bytes > 0);
}
