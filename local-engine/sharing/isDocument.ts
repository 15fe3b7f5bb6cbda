import { posix } from 'node:path';
import { toUniformPath } from '../base/isInside';
import { manifest, programFile } from '../integrations/connectors/programFolder';

const endings = new RegExp(
  `\\.(${[
    'md|markdown|txt|log|rtf|csv|tsv|bib|srt|vtt|gpx|pdf|epub|ics|vcf|docx|xlsx|pptx|odt|ods|odp|odg',
    'png|jpe?g|gif|webp|avif|hei[cf]|bmp|tiff?',
    'mp3|wav|ogg|opus|m4a|flac|aac|mp4|m4v|mov|webm|mkv|avi|mpe?g',
  ].join('|')})$`,
);

/** Commands for all files of a folder would take a name such as "-oProxyCommand=sh a.md" for an option. */
const beginning = /^[\p{L}\p{N}\p{Extended_Pictographic}_([{'"„“«‘]/u;

/** Programs that read notes run what follows "---js". */
const namesLanguage = /^\uFEFF?---[^\S\n]*\w/;

/**
 * Returns whether a file outside of projects is only read by people, by its name and its first line. Pictures
 * of the kind `svg` can contain programs, and so can older files of Office.
 */
export function isDocument(path: string, content: string): boolean {
  const way = toUniformPath(path);
  const name = posix.basename(way);
  // Some web servers run "notes.php.txt".
  const isProgram = name
    .split('.')
    .slice(1, -1)
    .some((part) => programFile.test(`.${part}`));
  return (
    beginning.test(name) &&
    endings.test(name) &&
    !manifest.test(name) &&
    !isProgram &&
    !namesLanguage.test(content)
  );
}
