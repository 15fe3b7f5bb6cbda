/**
 * Whether a key still belongs to a word that is being composed, as in Chinese or Japanese. Safari
 * has ended the word when the key that confirms it comes, and marks it by its code only.
 */
export const isComposingKey = ({ isComposing, keyCode }: KeyboardEvent): boolean =>
  isComposing || keyCode === 229;
