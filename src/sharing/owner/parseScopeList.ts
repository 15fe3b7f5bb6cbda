/** The names in what was typed, each once. */
export function parseScopeList(text: string, most: number): string[] {
  const names = text.split(/[,;\n\r]/).map((name) => name.trim().slice(0, 200));
  return [...new Set(names.filter(Boolean))].slice(0, most);
}
