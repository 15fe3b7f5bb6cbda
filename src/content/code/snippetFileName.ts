/**
 * Builds a download name from a language: a listed extension, else the language name itself, else
 * "txt".
 */
const extensions: Record<string, string> = {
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

/** Returns the file name for downloading code of this language. */
export function snippetFileName(language: string): string {
  const name = language.trim().toLowerCase();
  const extension = Object.hasOwn(extensions, name) ? extensions[name] : name;
  // Allows one to eight lowercase letters or digits, so slashes, dots and spaces never reach the
  // file name.
  return `snippet.${/^[a-z0-9]{1,8}$/.test(extension ?? '') ? extension : 'txt'}`;
}
