import { readFile } from 'node:fs/promises';
import type { UserContent } from 'ai';
import type { Workspace } from '../../context';
import type { Protocol } from '../../integrations/models/protocols';
import type { AttachmentRecord, TextPart } from '../../wire';
import { findFileByPath, type StoredFile } from '../../workspaces/files/files';
import {
  type FileProblem,
  findReadingProblem,
  isPdf,
  readFileText,
} from '../../workspaces/files/fileText';
import { prepareImage } from '../../workspaces/files/prepareImage';
import { formatNote, wrapInTag } from './notes';
import { takeFirstTokens } from './tokens';

export type UserPart = Exclude<UserContent, string>[number];

/** The kinds of input that the model and its server support. */
export interface SupportedInputs {
  seesPictures: boolean;
  opensPdfs: boolean;
  protocol: Protocol;
  /** Ids of the files that the server does not accept in their original format. */
  refused?: Set<string>;
  /** Ids of older files that do not fit into the request with the newer ones. */
  omitted?: Set<string>;
  /** The number of pictures that the server accepts in a request. */
  maxPictures?: number | undefined;
}

/** Why a file is left out, although the model can read files of its type. */
type SkipReason = FileProblem | 'refused';

/** What `noticeSkippedFiles` tells the user about a file that the model does not get as it is. */
export interface SkippedFile {
  id: string;
  name: string;
  /** "textOnly" is a refused PDF whose text is sent. */
  skipped: SkipReason | 'textOnly';
}

const skipReasons: Record<SkipReason, string> = {
  slow: 'takes too long to read',
  locked: 'has a password',
  damaged: 'is damaged or of another type',
  refused: 'is not accepted by the provider of your model',
};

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

const makeNotePart = (text: string): UserPart => ({ type: 'text', text: formatNote(text) });

/** Names an older picture that is left out of the request. */
export const makeOmittedPicture = (name: string): UserPart =>
  makeNotePart(`The picture ${name}: read_file shows it again`);

const countPages = (text: string | null, { bytes }: StoredFile): number =>
  text?.match(/^\[Page \d+\]$/gm)?.length ?? bytes / SCANNED_PAGE_BYTES;

/**
 * Returns a picture or PDF in its original format, or why it is skipped. Returns null if the model
 * cannot open such files.
 */
async function formatNatively(
  w: Workspace,
  file: StoredFile,
  { inputs, maxTokens }: FormatOptions,
): Promise<UserPart | SkipReason | null> {
  const { seesPictures, opensPdfs, protocol, refused, omitted } = inputs;
  if (!seesPictures) return null;
  const { id, name } = file;
  const path = w.files.pathOf(id);
  if (rasterImage.test(file.mime)) {
    if (refused?.has(id)) return 'refused';
    if (omitted?.has(id)) return makeOmittedPicture(name);
    const picture = await prepareImage(path, file, w.accountId);
    if (picture === null || picture === 'damaged') return picture;
    return { type: 'image', ...picture, providerOptions: { tolva: { id, name } } };
  }
  if (!isPdf(file) || !opensPdfs || file.bytes > maxPdfBytes[protocol]) return null;
  const text = await readFileText(w, file);
  // The text of such a PDF is sent instead.
  if (refused?.has(id)) return text === null ? 'refused' : null;
  if (omitted?.has(id) && text !== null) return null;
  if (omitted?.has(id)) {
    const reason = `The PDF ${name} has no text and does not fit beside the newer files`;
    return makeNotePart(`${reason}: if you need it, ask the user to send it again`);
  }
  const problem = findReadingProblem(file);
  // The provider may have more time.
  if (problem && problem !== 'slow') return problem;
  const tokens = Math.ceil(countPages(text, file) * PAGE_TOKENS);
  const data = tokens <= maxTokens && (await readFile(path).catch(() => null));
  const [mediaType, providerOptions] = ['application/pdf', { tolva: { tokens, id, name } }];
  return data ? { type: 'file', data, filename: name, mediaType, providerOptions } : null;
}

const markSkipped = (tolva: SkippedFile) => ({ providerOptions: { tolva: { ...tolva } } });

/**
 * Converts a file for the prompt: in its original format if the model can open it, otherwise as
 * text. If the model cannot read it at all, a note asks it to inform the user.
 */
export async function formatFile(
  w: Workspace,
  { path, name }: AttachmentRecord,
  options: FormatOptions,
): Promise<UserPart> {
  const stored = findFileByPath(w, path);
  if (!stored) return makeNotePart(`The file ${name} is not there any more`);
  const file = { ...stored, name };
  const native = await formatNatively(w, file, options);
  if (native && typeof native !== 'string') return native;
  const text = native ? null : await readFileText(w, file);
  const skipped = native ?? (text === null && findReadingProblem(file));
  if (skipped) {
    const note = `The file ${name} ${skipReasons[skipped]}: it was left out, and the user knows`;
    return { ...makeNotePart(note), ...markSkipped({ id: file.id, name, skipped }) };
  }
  if (text === null) {
    const what = file.mime.startsWith('image/') ? 'a picture that you cannot see' : 'without text';
    return makeNotePart(`The file ${name}, ${what}: tell the user that you cannot read it`);
  }
  const part = formatTextPart(text, { name, from: 0, length: text.length }, options.maxTokens);
  const isRefused = options.inputs.refused?.has(file.id);
  return {
    type: 'text',
    text: wrapInTag('file', part, { name }),
    ...(isRefused && markSkipped({ id: file.id, name, skipped: 'textOnly' })),
  };
}
