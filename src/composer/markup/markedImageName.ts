/** Returns the file name of the marked copy. A copy of a copy keeps its name. */
export function markedImageName(name: string): string {
  const bare = (name || 'image').replace(/\.[\p{L}\p{N}]+$/u, '').replace(/-marked$/i, '');
  return `${bare}-marked.png`;
}
