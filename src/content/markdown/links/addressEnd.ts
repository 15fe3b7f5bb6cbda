/** Chinese, Japanese and Korean leave no blank between an address and the mark behind it. */
export const marksAfterAddress =
  '\u3001-\u3003\u3008-\u3011\u3014-\u301f\uff01-\uff0f\uff1a-\uff20\uff3b-\uff40\uff5b-\uff65“”‘’…';

const addressBeforeMark = new RegExp(
  `https?://[^\\s<>${marksAfterAddress}]+(?=[${marksAfterAddress}])`,
  'gi',
);

/** A blank without width, at which the parser ends an address. */
const blank = '\ufeff';

export const endAddresses = (text: string): string =>
  text.includes('://') ? text.replace(addressBeforeMark, `$&${blank}`) : text;

export const withoutAddressEnds = (text: string): string => text.replaceAll(blank, '');
