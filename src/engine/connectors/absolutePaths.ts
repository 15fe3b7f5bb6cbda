export const longestPath = 512;

/** Every segment after the leading slash is a name of its own. */
export const hasPlainSegments = (path: string) =>
  path
    .slice(1)
    .split('/')
    .every((segment) => !['', '.', '..'].includes(segment));

export const isPosixAbsPath = (text: string): boolean =>
  /^\/[A-Za-z0-9._/-]{1,512}$/.test(text) && hasPlainSegments(text);

export function isWindowsAbsPath(text: string): boolean {
  if (text.length > longestPath || !/^[A-Za-z]:\\/.test(text)) return false;
  return text
    .slice(3)
    .split('\\')
    .every((name) => /^[\w .()+-]+$/.test(name) && name.trim() === name && !/^\.\.?$/.test(name));
}
