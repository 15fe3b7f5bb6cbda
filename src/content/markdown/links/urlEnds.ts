/** Chinese, Japanese and Korean texts have no space between a URL and the following punctuation. */
export const punctuationAfterUrl =
  '\u3001-\u3003\u3008-\u3011\u3014-\u301f\uff01-\uff0f\uff1a-\uff20\uff3b-\uff40\uff5b-\uff65“”‘’…';

const urlBeforePunctuation = new RegExp(
  `https?://[^\\s<>${punctuationAfterUrl}]+(?=[${punctuationAfterUrl}])`,
  'gi',
);

/** A zero-width space, at which the Markdown parser ends a URL. */
const urlEndMarker = '\ufeff';

export const markUrlEnds = (text: string): string =>
  text.includes('://') ? text.replace(urlBeforePunctuation, `$&${urlEndMarker}`) : text;

export const removeUrlEndMarkers = (text: string): string => text.replaceAll(urlEndMarker, '');
