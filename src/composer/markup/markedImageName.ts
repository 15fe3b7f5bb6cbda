/** The name of the drawn copy; a copy of a copy keeps it. */
export function markedImageName(name: string): string {
  const bare = (name || 'image').replace(/\.[\p{L}\p{N}]+$/u, '').replace(/-marked$/i, '');
  return `${bare}-marked.png`;
}
