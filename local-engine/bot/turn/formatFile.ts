import { readFile } from 'node:fs/promises';
import type { UserContent } from 'ai';
import type { Workspace } from '../../context';
import type { Protocol } from '../../integrations/models/protocols';
import type { AttachmentRecord, TextPart } from '../../wire';
import { findFileByPath, type StoredFile } from '../../workspaces/files/files';
import { hasReadingFailed, isPdf, readFileText } from '../../workspaces/files/fileText';
import { prepareImage } from '../../workspaces/files/prepareImage';
import { formatNote, wrapInTag } from './notes';
import { takeFirstTokens } from './tokens';

export type UserPart = Exclude<UserContent, string>[number];

/** The kinds of input that the model and its server support. */
export interface SupportedInputs {
  seesPictures: boolean;
  opensPdfs: boolean;
  protocol: Protocol;
}

const MB = 1024 * 1024;
/** The maximum size of a PDF for each protocol. */
const maxPdfBytes: Record<Protocol, number> = {
  openai: 8 * MB,
  google: 8 * MB,
  anthropic: 3.7 * MB,
};
/** SVG files are sent as text. */
const rasterImage = /^image\/(?!svg)/;
/**
 * The estimated size of a PDF page in tokens. Providers count the text of the page and also its
 * image.
 */
const PAGE_TOKENS = 2500;
/** The typical size of a scanned page, to estimate the number of pages of a PDF without text. */
const SCANNED_PAGE_BYTES = 100_000;

/** Returns as much of a text as fits, with a note on how to read the rest. */
export function formatTextPart(
  text: string,
  { name, from, length }: TextPart,
  tokens: number,
): string {
  const shown = takeFirstTokens(text, tokens);
  const end = from + shown.length;
  if (end >= length) return shown;
  const rest = `… ${length - end} more characters were left out here.`;
  return `${shown}\n${formatNote(`${rest} The whole is the file ${name}: read_file reads on from ${end}.`)}`;
}

export interface FormatOptions {
  inputs: SupportedInputs;
  /** In tokens. */
  maxTokens: number;
}

const countPages = (text: string | null, { bytes }: StoredFile): number =>
  text?.match(/^\[Page \d+\]$/gm)?.length ?? bytes / SCANNED_PAGE_BYTES;

/** Returns a picture or PDF in its original format. Returns null if the model cannot open it. */
async function formatNatively(
  w: Workspace,
  file: StoredFile,
  { inputs: { seesPictures, opensPdfs, protocol }, maxTokens }: FormatOptions,
): Promise<UserPart | null> {
  if (!seesPictures) return null;
  const path = w.files.pathOf(file.id);
  if (rasterImage.test(file.mime)) {
    const picture = await prepareImage(path, file, w.accountId);
    return picture && { type: 'image', ...picture };
  }
  if (!isPdf(file) || !opensPdfs || file.bytes > maxPdfBytes[protocol]) return null;
  const tokens = Math.ceil(countPages(await readFileText(w, file), file) * PAGE_TOKENS);
  const data = tokens <= maxTokens && (await readFile(path).catch(() => null));
  if (!data) return null;
  const [filename, mediaType, providerOptions] = [
    file.name,
    'application/pdf',
    { tolva: { tokens } },
  ];
  return { type: 'file', data, filename, mediaType, providerOptions };
}

/**
 * Converts a file for the prompt: in its original format if the model can open it, otherwise as
 * text. If the model cannot read it at all, a note asks it to inform the user.
 */
export async function formatFile(
  w: Workspace,
  { path, name }: AttachmentRecord,
  options: FormatOptions,
): Promise<UserPart> {
  const toNotePart = (text: string): UserPart => ({ type: 'text', text: formatNote(text) });
  const stored = findFileByPath(w, path);
  if (!stored) return toNotePart(`The file ${name} is not there any more`);
  const file = { ...stored, name };
  const nativePart = await formatNatively(w, file, options);
  if (nativePart) return nativePart;
  const text = await readFileText(w, file);
  if (text === null && hasReadingFailed(file)) {
    return toNotePart(
      `The file ${name} takes too long to read: it was left out, and the user knows`,
    );
  }
  if (text === null) {
    const what = file.mime.startsWith('image/') ? 'a picture that you cannot see' : 'without text';
    return toNotePart(`The file ${name}, ${what}: tell the user that you cannot read it`);
  }
  const part = formatTextPart(text, { name, from: 0, length: text.length }, options.maxTokens);
  return { type: 'text', text: wrapInTag('file', part, { name }) };
}
