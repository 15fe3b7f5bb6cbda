/**
 * Recognizes absolute POSIX paths and Windows paths with a drive letter, within a narrow character
 * set. Both checks refuse empty, "." and ".." segments, so "/a//b" and "/a/" fail.
 */
export const MAX_PATH_LENGTH = 512;

/** Rejects empty segments, "." and "..". */
export const hasNoDotSegments = (path: string) =>
  path
    .slice(1)
    .split('/')
    .every((segment) => !['', '.', '..'].includes(segment));

export const isPosixAbsPath = (text: string): boolean =>
  /^\/[A-Za-z0-9._/-]{1,512}$/.test(text) && hasNoDotSegments(text);

export function isWindowsAbsPath(text: string): boolean {
  if (text.length > MAX_PATH_LENGTH || !/^[A-Za-z]:\\/.test(text)) return false;
  return text
    .slice(3)
    .split('\\')
    .every((name) => /^[\w .()+-]+$/.test(name) && name.trim() === name && !/^\.\.?$/.test(name));
}
