/*
 * Turns flat file paths into a sorted tree, and decides from name and type how a file can be
 * previewed. `commonFolderPrefix` finds the root that `buildFileTree` then cuts from each path, so
 * the tree doesn't begin with a chain of folders that all files share.
 */
import type { LibraryItem } from '../../engine/records/workspaceTypes';

export interface FileTreeNode {
  name: string;
  path: string;
  children: FileTreeNode[];
  /** Set for files only. */
  file?: LibraryItem;
}

/** The longest folder path that all files have in common. */
export function commonFolderPrefix(paths: string[]): string {
  // Drops the file names. `/w/x.txt` becomes an empty segment and `w`, and the empty one brings
  // the leading slash back on joining.
  const folders = paths.map((path) => path.split('/').slice(0, -1));
  const [first = []] = folders;
  // A shorter folder yields undefined at this index and so counts as different. For `a/b/d/e.txt`
  // and `a/b/c.txt` the index is 2, which leaves `a/b`. With -1 the whole first folder is common.
  const differs = first.findIndex((segment, index) =>
    folders.some((folder) => folder[index] !== segment),
  );
  return first.slice(0, differs === -1 ? first.length : differs).join('/');
}

/**
 * Sorts in place at every level. Folders count as 0 and files as 1, so names are compared only
 * within the same kind.
 */
function sortTree(nodes: FileTreeNode[]): FileTreeNode[] {
  for (const { children } of nodes) sortTree(children);
  return nodes.sort(
    (one, other) =>
      Number(Boolean(one.file)) - Number(Boolean(other.file)) || one.name.localeCompare(other.name),
  );
}

/**
 * Builds the tree of files below a folder, folders first. A file and a folder may have the same
 * name.
 */
export function buildFileTree(files: LibraryItem[], root: string): FileTreeNode[] {
  const top: FileTreeNode = { name: '', path: root, children: [] };
  for (const file of files) {
    const path = file.path ?? '';
    // The slash after the root keeps `/work/x` from matching the root `/w`. The slash left at the
    // start of the rest gives an empty segment, which the filter removes.
    const inside = root !== '' && path.startsWith(`${root}/`) ? path.slice(root.length) : path;
    const segments = inside.split('/').filter(Boolean);
    let node = top;
    for (const [index, name] of segments.entries()) {
      const isFile = index === segments.length - 1;
      // Comparing the kind as well keeps a file apart from a folder of the same name. A repeated
      // path finds the existing node, so the first file stays.
      let next = node.children.find((one) => one.name === name && Boolean(one.file) === isFile);
      if (!next) {
        next = { name, path: `${node.path}/${name}`, children: [], ...(isFile && { file }) };
        node.children.push(next);
      }
      node = next;
    }
  }
  return sortTree(top.children);
}

const imageNamePattern = /\.(?:png|jpe?g|gif|webp|svg|avif)$/i;
const textNamePattern = /\.(?:md|txt|json|[ct]sv|tsx?|m?js|css|html|xml|ya?ml|log|py|sh|sql)$/i;
const textTypePattern = /^(?:text\/|application\/(?:json|xml))/;

export function previewKindOf(name: string, type = ''): 'image' | 'text' | 'none' {
  // Images are checked first, so an SVG is shown as a picture even if its type is a text one.
  if (type.startsWith('image/') || imageNamePattern.test(name)) return 'image';
  return textTypePattern.test(type) || textNamePattern.test(name) ? 'text' : 'none';
}

/** Replaces characters that some file systems do not allow. */
export const sanitizeFileName = (name: string): string => name.replace(/[\\/:*?"<>|]/g, '-');
