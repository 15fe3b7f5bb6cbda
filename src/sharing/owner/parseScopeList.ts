/** Parses a typed list of names and removes duplicates. */
export function parseScopeList(text: string, maxNames: number): string[] {
  const names = text.split(/[,;\n\r]/).map((name) => name.trim().slice(0, 200));
  return [...new Set(names.filter(Boolean))].slice(0, maxNames);
}
