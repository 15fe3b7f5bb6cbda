import { posix } from 'node:path';
import { toUniformPath } from '../base/isInside';
import { manifest } from '../integrations/connectors/programFolder';

const endings = new RegExp(
  `\\.(${[
    'md|markdown|txt|log|rtf|csv|tsv|bib|srt|vtt|gpx|pdf|epub|ics|vcf|docx|xlsx|pptx|odt|ods|odp|odg',
    'png|jpe?g|gif|webp|avif|hei[cf]|bmp|tiff?',
    'mp3|wav|ogg|opus|m4a|flac|aac|mp4|m4v|mov|webm|mkv|avi|mpe?g',
  ].join('|')})$`,
);

/**
 * Returns whether a file outside of projects is only read by people, by its name. Pictures of the kind
 * `svg` can contain programs, and so can older files of Office.
 */
export function isDocument(path: string): boolean {
  const way = toUniformPath(path);
  return endings.test(way) && !manifest.test(posix.basename(way));
}
