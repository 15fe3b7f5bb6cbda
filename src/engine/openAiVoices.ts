/** The voices of OpenAI's service that reads texts aloud. */
export const OPENAI_VOICES: readonly string[] = [
  'marin',
  'cedar',
  'alloy',
  'ash',
  'ballad',
  'coral',
  'echo',
  'sage',
  'shimmer',
  'verse',
];
export const DEFAULT_OPENAI_VOICE = 'marin';
