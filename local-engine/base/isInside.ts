import platformPaths, { type PlatformPath } from 'node:path';

/** Returns whether an absolute path is the folder itself or leads to something in it. */
export function isInside(
  path: string,
  folder: string,
  paths: PlatformPath = platformPaths,
): boolean {
  const way = paths.relative(folder, path);
  return way !== '..' && !way.startsWith(`..${paths.sep}`) && !paths.isAbsolute(way);
}
