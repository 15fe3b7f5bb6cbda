import { readdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { isInside } from '../base/isInside';
import { findPaths } from './findPaths';
import { findProject, toRealPath } from './findProjects';

/** Returns the paths below a folder of which each name matches its pattern. */
async function findByNames(folder: string, [pattern, ...rest]: RegExp[]): Promise<string[]> {
  if (!pattern) return [folder];
  const names = (await readdir(folder).catch((): string[] => [])).filter((one) =>
    pattern.test(one),
  );
  return (await Promise.all(names.map((name) => findByNames(join(folder, name), rest)))).flat();
}

const pythonLink = /\.(pth|egg-link)$|^__editable__.*\.py$/;

/** Returns the projects that a Python loads because they were installed with `pip install -e`. */
async function findPythonLinks(place: string): Promise<string[]> {
  // Pyenv and Conda keep several in their folder.
  const pythons = [place, ...(await findByNames(place, [/^(versions|envs)$/, /./]))];
  const files = pythons.flatMap((python) => [
    findByNames(python, [/^lib$/, /^python/, /-packages$/, pythonLink]),
    findByNames(python, [/^Lib$/, /-packages$/, pythonLink]),
  ]);
  const texts = (await Promise.all(files)).flat().map((file) => readFile(file, 'utf8'));
  const found = (await Promise.all(texts)).map((text) => findPaths(text));
  return (await Promise.all(found)).flat().map(({ path }) => path);
}

/** Returns the packages that `npm link` and `npm install ../a` have linked into a project. */
async function findNodeLinks(project: string): Promise<string[]> {
  const packages = await Promise.all([
    findByNames(project, [/^node_modules$/, /^[^@]/]),
    findByNames(project, [/^node_modules$/, /^@/, /./]),
  ]);
  const paths = await Promise.all(packages.flat().map(toRealPath));
  return paths.filter((path) => !isInside(path, project));
}

/** Returns the projects that programs load from elsewhere. */
export async function findLinkedPackages(programs: string[], home: string): Promise<string[]> {
  const places = new Set([join(home, '.local'), '/usr/local']);
  for (const path of [...programs, ...(await Promise.all(programs.map(toRealPath)))]) {
    const project = await findProject(path, home);
    for (const place of [dirname(dirname(path)), project, project && join(project, '.venv')])
      if (place) places.add(place);
    for (let place = dirname(path); project && isInside(place, project); place = dirname(place))
      places.add(place);
  }
  const found = [...places].flatMap((place) => [findPythonLinks(place), findNodeLinks(place)]);
  return (await Promise.all(found)).flat();
}
