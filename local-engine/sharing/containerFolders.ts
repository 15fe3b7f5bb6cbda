import { basename, posix, resolve } from 'node:path';
import type { ProgramSetup } from '../integrations/connectors/mcpServers';
import { resolvePaths } from '../integrations/connectors/programFolder';
import { toPath } from './findPaths';

// A program in a container has other names for the folders that it gets of this computer.

export const isContainerCommand = (word: string): boolean =>
  /^(docker|podman)(\.exe)?$/i.test(basename(word));

interface ContainerFolder {
  /** Its path on this computer. */
  path: string;
  /** Its path in the container. */
  name: string;
}

/**
 * Reads options such as `-v /home/ann/notes:/data:ro` and `--mount src=/home/ann/notes,dst=/data`. Relative
 * folders that `resolvePaths()` leaves as they are begin where the program starts.
 */
export function listContainerFolders(setup: ProgramSetup, start: string): ContainerFolder[] {
  return resolvePaths(setup).args.flatMap((arg) => {
    const [, source = ''] = /\b(?:src|source)=([^,]+)/.exec(arg) ?? [];
    const [, target = ''] = /\b(?:dst|destination|target)=([^,]+)/.exec(arg) ?? [];
    const [, from = source, to = target] =
      /^(?:(?:-v|--volume)[= ]?)?(.+?):(\/[^:]*)(?::[\w,]+)*$/.exec(arg) ?? [];
    // Another name without a dot is that of a volume.
    const path = /^\.\.?([\\/]|$)/.test(from) ? resolve(start, from) : toPath(from);
    return path && to ? { path, name: posix.resolve(to) } : [];
  });
}

/** Returns what a text means on this computer if it names something in such folders. */
export function toOuterNames(text: string, folders: ContainerFolder[]): string[] {
  return folders.flatMap(({ path, name }) => {
    const found = [text.replaceAll(`${name}/`, `${path}/`)];
    // Nobody knows in which folder above the program looks for relative names.
    for (let base = name; base !== posix.dirname(base); ) {
      base = posix.dirname(base);
      const way = posix.resolve(base, text);
      if (way === name || way.startsWith(`${name}/`)) found.push(path + way.slice(name.length));
    }
    return found;
  });
}
