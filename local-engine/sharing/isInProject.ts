import { isInside } from '../base/isInside';
import type { DiskEntry } from '../integrations/computers/sharedFolder';
import { manifest, programFile } from '../integrations/connectors/programFolder';
import type { GuestPlace } from './guestFileRules';

const marksProject = ({ name }: DiskEntry): boolean =>
  /^\.(git|svn|hg)$/.test(name) || manifest.test(name);

/** Folders can have the name of a web site, such as "shop.com". */
const isProgram = ({ name, kind }: DiskEntry): boolean => kind !== 'dir' && programFile.test(name);

/**
 * Returns whether a folder belongs to a project. Test programs run texts there, and assistants obey them.
 * A program only counts in the folder itself: one script among documents makes no project of all folders there.
 */
export async function isInProject(
  place: GuestPlace,
  folder: string,
  isMark = (entry: DiskEntry) => marksProject(entry) || isProgram(entry),
): Promise<boolean> {
  const { paths } = place.disk;
  const parent = paths.dirname(folder);
  // A `package.json` in the home folder makes no project of everything there.
  if (isInside(place.home, folder, paths) || parent === folder) return false;
  const [entries, isAbove] = await Promise.all([
    place.listFolder(folder),
    isInProject(place, parent, marksProject),
  ]);
  return entries.some(isMark) || isAbove;
}
