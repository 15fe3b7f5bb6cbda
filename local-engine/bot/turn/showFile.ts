import { readFile } from 'node:fs/promises';
import type { UserContent } from 'ai';
import type { Workspace } from '../../context';
import { findFileByPath, type StoredFile } from '../../homes/files/files';
import { isPdf, isTooHeavy, readFileText } from '../../homes/files/fileText';
import { showPicture } from '../../homes/files/showPicture';
import type { Protocol } from '../../reach/models/protocols';
import type { AttachmentRecord, TextPart } from '../../wire';
import { cutToTokens } from './tokens';

export type Part = Exclude<UserContent, string>[number];

/** What the model and its server can take. */
export interface Eyes {
  seesPictures: boolean;
  opensPdfs: boolean;
  protocol: Protocol;
}

const MB = 1024 * 1024;
/** What a maker takes of a document in one piece. */
const largest: Record<Protocol, number> = { openai: 8 * MB, google: 8 * MB, anthropic: 3.7 * MB };
/** Drawings are texts. */
const visible = /^image\/(?!svg)/;
/** What a maker counts for a page that it looks at as well as reads. */
const PAGE_TOKENS = 2500;
/** The usual bytes of a page that holds only its picture. */
const SCANNED_PAGE = 100_000;

/** As much of a text as fits, and how to read on. */
export function showPart(text: string, { name, from, length }: TextPart, tokens: number): string {
  const shown = cutToTokens(text, tokens);
  const end = from + shown.length;
  if (end >= length) return shown;
  return `${shown}\n[… ${length - end} more characters were left out here. The whole is the file ${name}: read_file reads on from ${end}.]`;
}

export interface Wish {
  eyes: Eyes;
  /** How many tokens it may take. */
  room: number;
}

const countPages = (text: string | null, { bytes }: StoredFile): number =>
  text?.match(/^\[Page \d+\]$/gm)?.length ?? bytes / SCANNED_PAGE;

/** A picture or a PDF as it is, if the model can open it. */
async function showWhole(
  w: Workspace,
  file: StoredFile,
  { eyes: { seesPictures, opensPdfs, protocol }, room }: Wish,
): Promise<Part | null> {
  if (!seesPictures) return null;
  const path = w.files.pathOf(file.id);
  if (visible.test(file.mime)) {
    const picture = await showPicture(path, file);
    return picture && { type: 'image', ...picture };
  }
  if (!isPdf(file) || !opensPdfs || file.bytes > largest[protocol]) return null;
  const tokens = Math.ceil(countPages(await readFileText(w, file), file) * PAGE_TOKENS);
  const data = tokens <= room && (await readFile(path).catch(() => null));
  if (!data) return null;
  const [filename, mediaType, providerOptions] = [
    file.name,
    'application/pdf',
    { tolva: { tokens } },
  ];
  return { type: 'file', data, filename, mediaType, providerOptions };
}

/** A file as a model is shown it: as it is where the model can open it, else its text. What it cannot
 * read is said, so that the user hears of it. */
export async function showFile(
  w: Workspace,
  { path, name }: AttachmentRecord,
  wish: Wish,
): Promise<Part> {
  const say = (text: string): Part => ({ type: 'text', text });
  const stored = findFileByPath(w, path);
  if (!stored) return say(`[The file ${name} is not there any more]`);
  const file = { ...stored, name };
  const whole = await showWhole(w, file, wish);
  if (whole) return whole;
  const text = await readFileText(w, file);
  if (text === null && isTooHeavy(file)) {
    return say(`[The file ${name} takes too long to read: it was left out, and the user knows]`);
  }
  if (text === null) {
    const what = file.mime.startsWith('image/') ? 'a picture that you cannot see' : 'without text';
    return say(`[The file ${name}, ${what}: tell the user that you cannot read it]`);
  }
  const part = showPart(text, { name, from: 0, length: text.length }, wish.room);
  // Whoever wrote the file cannot end it early and go on as the user.
  return say(`<file name="${name}">\n${part.replace(/<\/file/gi, '<\\/file')}\n</file>`);
}
