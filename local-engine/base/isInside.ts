import platformPaths, { type PlatformPath, posix } from 'node:path';

/** Returns whether an absolute path is the folder itself or leads to something in it. */
export function isInside(
  path: string,
  folder: string,
  paths: PlatformPath = platformPaths,
): boolean {
  const way = paths.relative(folder, path);
  return way !== '..' && !way.startsWith(`..${paths.sep}`) && !paths.isAbsolute(way);
}

/** The beginning of an absolute path on Windows. Servers write it as `/C:/`. */
const windowsRoot = /^(\/?[a-z]:|\\\\)/i;

export const isWindowsPath = (path: string): boolean => windowsRoot.test(path);

/**
 * Writes an absolute path so that it can be compared with paths of other systems and servers: in
 * lower case, with "/" between the names, and a drive as the first name.
 */
export function toUniformPath(path: string): string {
  const way = isWindowsPath(path) ? `/${path.replaceAll('\\', '/')}` : path;
  return posix.normalize(way.toLowerCase().normalize('NFC')).replace(/(?!^)\/$/, '');
}
