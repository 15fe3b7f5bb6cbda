import { isInside } from '../base/isInside';
import type { Disk } from '../integrations/computers/sharedFolder';
import { manifest } from '../integrations/connectors/programFolder';
import type { GuestPlace } from './guestFileRules';
import { rememberAnswers } from './rememberAnswers';

/** Returns a function that tells whether a folder is the top of a project. */
export const createProjectSearch = (disk: Disk): GuestPlace['isProject'] =>
  rememberAnswers((folder) =>
    disk.list(folder).then(
      (entries) => entries.some(({ name }) => name === '.git' || manifest.test(name)),
      () => false,
    ),
  );

/** Returns whether a folder belongs to a project. Test programs run texts there, and assistants obey them. */
export async function isInProject(place: GuestPlace, folder: string): Promise<boolean> {
  const { paths } = place.disk;
  const parent = paths.dirname(folder);
  // A `package.json` in the home folder makes no project of everything there.
  if (isInside(place.home, folder, paths) || parent === folder) return false;
  const [isHere, isAbove] = await Promise.all([
    place.isProject(folder),
    isInProject(place, parent),
  ]);
  return isHere || isAbove;
}
