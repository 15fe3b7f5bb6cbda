import { toUniformPath } from '../base/isInside';

const endings = new RegExp(
  `\\.(${[
    'md|txt|rtf|csv|tsv|pdf|epub|ics|vcf|docx|xlsx|pptx|odt|ods|odp|odg',
    'png|jpe?g|gif|webp|avif|hei[cf]|bmp|tiff?',
    'mp3|wav|ogg|opus|m4a|flac|aac|mp4|m4v|mov|webm|mkv|avi|mpe?g',
  ].join('|')})$`,
);

/** Texts on which programs and assistants act, and all in folders such as `.github`. */
const instructions = new RegExp(
  `/(\\.|(${[
    '([\\w.]+[_-])?(requirements|constraints)([\\w.-]*|/[^/]+)\\.txt',
    '(cmakelists|conanfile|meson_options|runtime|entry_points)\\.txt',
    '(agents?|claude|gemini|qwen|skill|conventions|copilot-instructions)(\\.[\\w-]+)?\\.md',
    '[^/]*\\.(instructions|prompt|agent|chatmode)\\.md|llms(-full)?\\.txt',
  ].join('|')})$)`,
);

/**
 * Returns whether a file is only read by people, by its name. Pictures of the kind `svg` can contain
 * programs, and so can older files of Office.
 */
export function isDocument(path: string): boolean {
  const way = toUniformPath(path);
  return endings.test(way) && !instructions.test(`/${way}`);
}
