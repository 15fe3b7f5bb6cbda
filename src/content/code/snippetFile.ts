const endings: Record<string, string> = {
  javascript: 'js',
  typescript: 'ts',
  python: 'py',
  bash: 'sh',
  shell: 'sh',
  zsh: 'sh',
  yaml: 'yml',
  rust: 'rs',
  ruby: 'rb',
  kotlin: 'kt',
  markdown: 'md',
  csharp: 'cs',
};

/** The name under which the code of a language is saved. */
export function snippetFileName(language: string): string {
  const name = language.trim().toLowerCase();
  const ending = Object.hasOwn(endings, name) ? endings[name] : name;
  return `snippet.${/^[a-z0-9]{1,8}$/.test(ending ?? '') ? ending : 'txt'}`;
}
