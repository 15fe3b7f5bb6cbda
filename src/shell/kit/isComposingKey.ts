/**
 * Whether a key press belongs to the composition of a word, as in Chinese or Japanese. Safari
 * ends the composition before the key that confirms it, and marks this key only with the key code
 * 229.
 */
export const isComposingKey = ({ isComposing, keyCode }: KeyboardEvent): boolean =>
  isComposing || keyCode === 229;
