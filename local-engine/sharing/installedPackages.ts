import { toUniformPath } from '../base/isInside';
import type { GuestFile, GuestPlace } from './guestFileRules';

/** Beside these files lies a Python with its packages, under any name. */
const marks = ['pyvenv.cfg', 'conda-meta/history'];
/** The project of its owner can lie there too. */
const packageFolder =
  /^\/(s?bin|conda(-meta|bin)?|etc|include|lib\w*|scripts|share|pyvenv\.cfg)(\/|$)/;

/** Returns whether a file belongs to a Python that was set up for a project. Editors start it. */
export async function isInstalledPackage(
  { disk, findFolderWith }: GuestPlace,
  { path, isFolder }: GuestFile,
): Promise<boolean> {
  const folder = isFolder ? path : disk.paths.dirname(path);
  const places = await Promise.all(marks.map((mark) => findFolderWith(mark, folder)));
  return places.some(
    (place) =>
      place !== null && packageFolder.test(toUniformPath(path).slice(toUniformPath(place).length)),
  );
}
