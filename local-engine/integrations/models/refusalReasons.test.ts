/*
 * Pins down how the wording of an error is read, since these messages carry their meaning only in
 * their text. The first table maps each message to the one ability that it denies, or to null if
 * the model may still have all three. The second table gives the number of pictures that a message
 * accepts, depending also on how many were sent. A limit on the count is therefore no denial in
 * the first table, unless it is zero: "At most 0 image(s)" denies pictures, "At most 5 image(s)"
 * does not.
 */
import { expect, test } from 'vitest';
import { deniesAbility, parsePictureLimit } from './refusalReasons';

/** Errors of providers, gateways and local programs, with the ability that they deny. */
test.each([
  ['tools', 'registry.ollama.ai/library/gemma3:4b does not support tools'],
  ['tools', 'No endpoints found that support tool use. Try disabling "read_file".'],
  ['tools', "Unsupported parameter: 'tools' is not supported with this model."],
  ['tools', 'Function calling is not enabled for models/gemma-3-27b-it'],
  ['tools', '`tool calling` is not supported with this model'],
  ['tools', "This model doesn't support tool use in streaming mode."],
  [
    'tools',
    '"auto" tool choice requires --enable-auto-tool-choice and --tool-call-parser to be set',
  ],
  ['tools', 'tools param requires --jinja flag'],
  ['tools', 'Unrecognized request argument supplied: tools'],
  ['tools', 'Invalid JSON payload received. Unknown name "tools": Cannot find field.'],
  ['tools', '{"detail":[{"loc":["body","tools"],"msg":"Extra inputs are not permitted"}]}'],
  ['tools', "o1-mini does not support parameters: ['tools'], for model=o1-mini"],
  ['pictures', 'No endpoints found that support image input'],
  ['pictures', 'Invalid content type. image_url is only supported by certain models.'],
  ['pictures', 'Image input modality is not enabled for models/gemma-3-1b-it'],
  ['pictures', 'messages[0]: unknown variant `image_url`, expected `text` at line 1 column 91'],
  ['pictures', 'image input is not supported - hint: you may need to provide the mmproj'],
  ['pictures', 'Model does not support images. Please use a model that does.'],
  ['pictures', 'Image inputs are not supported by this model.'],
  ['pictures', 'qwen3-8b is not a multimodal model'],
  ['pictures', 'this model is missing data required for image input'],
  ['pictures', "('messages.0.content' : value must be a string)"],
  ['pictures', 'At most 0 image(s) may be provided in one prompt.'],
  ['pdfs', "'claude-3-haiku-20240307' does not support PDF input."],
  ['pdfs', "Invalid value: 'file'. Supported values are: 'text', 'image_url' and 'input_audio'."],
  ['pdfs', 'unknown variant `file`, expected `text` or `image_url`'],
  ['pdfs', "Input tag 'document' found using 'type' does not match any of the expected tags"],
  ['pdfs', 'File inputs are not supported by this model'],
  // These concern one file or one tool.
  [null, 'Unable to process input image. Please retry or report in the forum.'],
  [null, 'messages.0.content.1.image.source.base64.data: Could not process image'],
  [null, 'messages.0.content.1.image.source.base64: image exceeds 5 MB maximum: 7100 bytes'],
  [null, 'You uploaded an unsupported image. Please use one of the formats: png, jpeg, gif, webp.'],
  [null, 'Image does not match the provided media type image/png'],
  [null, 'The image data you provided does not represent a valid image.'],
  [null, 'Unsupported MIME type: image/gif'],
  [null, 'Animated images are not supported.'],
  [null, 'This model does not support images larger than 20 MB.'],
  [null, "Invalid 'input[0].content[1].image_url'. Expected a base64-encoded data URL."],
  [null, 'Invalid base64 image_url.'],
  [null, 'messages.0.content.image_url: Invalid data'],
  [null, 'Failed to load image or audio file'],
  [null, 'cannot identify image file <_io.BytesIO object>'],
  [null, 'messages.0.content.0.pdf.source.base64.data: The PDF specified is password protected.'],
  [null, 'The PDF specified was not valid.'],
  [null, 'The document has no pages.'],
  [null, 'Encrypted PDFs are not supported.'],
  [null, "Invalid schema for function 'write_file': array schema missing items"],
  [null, 'Unknown name "additionalProperties" at \'tools[0].function_declarations[0]\''],
  [null, 'messages.2: `tool_use` ids were found without `tool_result` blocks immediately after'],
  [null, 'At most 5 image(s) may be provided in one prompt.'],
  [null, '{"loc":["body","seed"],"msg":"too high","input":[{"type":"image_url"}]}'],
  [null, 'The temperature is too high'],
])('finds the denied ability (%s) in the error “%s”', (ability, reason) => {
  // Each message is tested against all three abilities, not just the expected one, so a pattern
  // that is too broad fails here. The message "Invalid value: 'file'. Supported values are:
  // 'text', 'image_url' and 'input_audio'." must deny pdfs only, although it also names image_url.
  const denied = (['tools', 'pictures', 'pdfs'] as const).filter((one) =>
    deniesAbility(reason, one),
  );
  // A null row expects an empty list, so an ability found by mistake fails the test just like one
  // that was missed.
  expect(denied).toEqual(ability ? [ability] : []);
});

// The columns are the message, the number of pictures sent and the expected limit. Where a message
// names both numbers, the limit counts and not the number sent: "21 > 20" gives 20, and "9, max 8"
// gives 8. A message that states no number still gives a smaller one, 4 for 9 pictures, but with a
// single picture there is no result. The 5 in "5 MB" is a size and must not be taken for a count.
test.each([
  ['At most 5 image(s) may be provided in one prompt.', 9, 5],
  ['Too many images provided. This model supports up to 4 images', 9, 4],
  ['Too many images in request: 9, max 8', 9, 8],
  ['Too many images in request. Max is 10.', 12, 10],
  ['too many images and documents in message or tool result: 21 > 20', 21, 20],
  ['Too much media: 0 document pages + 101 images > 100', 101, 100],
  ['The number of images exceeds the limit.', 9, 4],
  ['Too many images', 1, undefined],
  ['image exceeds 5 MB maximum: 7100 bytes', 9, undefined],
  ['Unable to process input image', 9, undefined],
])('reads from the error “%s” about %i pictures how many are accepted', (reason, sent, most) => {
  // Undefined means that the message tells nothing about a count, which must stay distinct from a
  // limit of 0. Every number expected here is lower than the number sent.
  expect(parsePictureLimit(reason, sent)).toBe(most);
});
