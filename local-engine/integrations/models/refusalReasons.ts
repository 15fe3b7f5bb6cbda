import type { ModelAbility } from './modelServer';

/** How errors name what a model may lack: in sentences, and as fields and types of a request. */
interface AbilityWords {
  things: string;
  fields: string;
}

const words: Record<Exclude<ModelAbility, 'effort'>, AbilityWords> = {
  tools: {
    things:
      'tools?|tool[ _-]?(?:use|choice|calls?|calling)|functions?|function[ _-]?(?:calls?|calling)',
    fields: 'tools?|functions?|tool_choice',
  },
  pictures: {
    things:
      'images|pictures|vision|multi-?modal|image[ _-]?(?:inputs?|content|urls?|understanding|(?:input )?modality)',
    fields: 'image_url|input_image|image',
  },
  pdfs: {
    things:
      'pdfs?|documents|files|(?:pdf|file|document)[ _-]?(?:inputs?|content|uploads?|attachments?)',
    fields: 'input_file|file|document',
  },
  system: {
    things: 'system[ _-]?(?:roles?|messages?|prompts?|instructions?)|developer instructions?',
    fields: 'system_instruction',
  },
};

/** These words limit a statement to some files, such as “does not support images larger than …”. */
const restriction =
  '(?! (?:files?|formats?|types?|larger|bigger|smaller|longer|above|over|with|without|of|in|that|which|from|exceeding)\\b)';

/** Matches errors that deny an ability altogether. */
const createPattern = ({ things, fields }: AbilityWords): RegExp =>
  new RegExp(
    [
      `(?:\\bnot?|n't|cannot|endpoints found that) (?:yet )?(?:support|accept|allow|handle|process|use)(?: any| the use of)? (?:${things})\\b${restriction}`,
      `(?:^|[^\\w ] ?|\\bthe )(?:${things}|${fields})\\b\\W{0,2} (?:is|are) (?:currently )?(?:not|only) (?:yet )?(?:supported|enabled|allowed|available|accepted)(?! (?:for|in) (?:files|images|format))`,
      `(?:param(?:eter)?s?|arguments?|supplied|permitted|name|variant|value|tag|content|type)(?!\\.|":)\\W{1,4}(?:${fields})(?:$|[^\\w[. /]|[. ](?!\\w))`,
    ].join('|'),
    'i',
  );

const otherPatterns = {
  tools:
    /tools?(_choice)? (param|choice) requires --|"tools"\],"msg":"extra inputs|unsupported tool_call_parser|endpoints found that (support the provided 'tool_choice'|can handle the requested param)/i,
  pictures:
    /not a multi-?modal model|at most 0 image|missing data required for image|content\W.{0,30}must be a string/i,
  pdfs: /^$/,
  // Most of these come from the templates of local models.
  system:
    /system role not supported|only user and assistant roles|(?<!system message, )conversation roles must alternate|(?:not support|(?:invalid|unsupported|unknown|unexpected) role)\W{1,4}system\b|role\W{1,3}system\W{1,2}(?:is )?not/i,
};

const patterns = {
  tools: createPattern(words.tools),
  pictures: createPattern(words.pictures),
  pdfs: createPattern(words.pdfs),
  system: createPattern(words.system),
};

/**
 * Whether an error says that the model lacks an ability. Other errors about tools or files are
 * caused by one of them.
 */
export const deniesAbility = (reason: string, ability: keyof typeof patterns): boolean =>
  patterns[ability].test(reason) || otherPatterns[ability].test(reason);

const onePicturePattern =
  /\b(?:a single|multiple|(?:only|than|most|supports?|accepts?|allows?) one) (?:images?|pictures?)\b/i;
const tooManyPicturesPattern =
  /too many (?:images|pictures|media)|too much media|(?:number|count) of (?:images|pictures)|image (?:count|limit)|(?:at most|up to|only|than|maximum of|passed) \d+ (?:images?|pictures?)\b/i;

/**
 * Returns how many of the sent pictures the server accepts in a request, if an error says that
 * there are too many. If it does not say how many are accepted, half of them are tried.
 */
export function parsePictureLimit(reason: string, sent: number): number | undefined {
  if (sent < 2) return undefined;
  if (onePicturePattern.test(reason)) return 1;
  if (!tooManyPicturesPattern.test(reason)) return undefined;
  const numbers = (reason.match(/\b\d{1,3}\b/g) ?? []).map(Number);
  const limits = numbers.filter((number) => number > 0 && number < sent);
  return limits.length > 0 ? Math.max(...limits) : Math.floor(sent / 2);
}
