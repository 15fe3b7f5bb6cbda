/** Names the file after the diagram type, which is the first word of the source. */
export function mermaidFileName(code: string): string {
  const word = /^\s*(\w[\w-]*)/.exec(code)?.[1] ?? '';
  return `tolva-${word.toLowerCase().replace(/[^a-z0-9-]/g, '') || 'diagram'}.svg`;
}
