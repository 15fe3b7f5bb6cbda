import { isRecord } from '../records/coerce';
import { IMPORT_KINDS, type ImportKind } from './importContents';

/** Something that was too long for the export, so that it has only the beginning. */
export interface ShortenedPart {
  kind: ImportKind;
  name: string;
}

/** Cuts a text, and adds it to the list if it was longer. */
export function cutPart(
  text: string,
  maxLength: number,
  part: ShortenedPart,
  shortened: ShortenedPart[],
): string {
  if (text.length > maxLength) shortened.push(part);
  return text.slice(0, maxLength);
}

export const readShortenedParts = (value: unknown): ShortenedPart[] =>
  (Array.isArray(value) ? value : []).flatMap((part) => {
    const kind = isRecord(part) && IMPORT_KINDS.find((one) => one === part.kind);
    return kind ? [{ kind, name: String(part.name) }] : [];
  });
