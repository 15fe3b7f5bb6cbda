import { readdir, realpath } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, relative } from 'node:path';
import { isInside } from '../base/isInside';
import { manifest } from '../integrations/connectors/programFolder';
import { findKind } from './findPaths';

export const toRealPath = (path: string): Promise<string> => realpath(path).catch(() => path);

/**
 * Returns the project to which a folder belongs, or null: its Git repository, or the outermost folder
 * with a manifest. The home folder is never a project, even if somebody has installed a package there.
 */
export async function findProject(folder: string, home: string): Promise<string | null> {
  let project: string | null = null;
  for (
    let place = folder;
    !isInside(home, place) && dirname(place) !== place;
    place = dirname(place)
  ) {
    const names = await readdir(place).catch((): string[] => []);
    if (names.includes('.git')) return place;
    if (names.some((name) => manifest.test(name))) project = place;
  }
  return project;
}

interface Project {
  folder: string;
  /** Whether everything in it belongs to the program. Beside a single script, letters can lie. */
  isWhole: boolean;
}

/** Returns the projects to which a file or folder belongs, also where a link leads to it. */
async function findProjectsOf(path: string, home: string): Promise<Project[]> {
  const real = await toRealPath(path);
  const isFolder = (await findKind(real)) === 'folder';
  const folders = isFolder ? [real] : [dirname(real), await toRealPath(dirname(path))];
  const projects = await Promise.all(folders.map((folder) => findProject(folder, home)));
  return folders.map((folder, index) => ({
    folder: projects[index] ?? folder,
    isWhole: isFolder || projects[index] !== null || isInside(home, folder),
  }));
}

export async function findProjects(paths: Set<string>, home: string): Promise<Project[]> {
  // What lies in `~/.npm` and the like is closed anyway, and belongs to no project.
  const isInProject = (path: string) =>
    [home, homedir()].every(
      (folder) => !isInside(path, folder) || !/^\.(?!\.)/.test(relative(folder, path)),
    );
  const projects = await Promise.all([...paths].map((path) => findProjectsOf(path, home)));
  return projects
    .flat()
    .filter(({ folder }) => isInProject(folder) && (folder === home || !isInside(home, folder)));
}
