const characters: Record<string, string> = {
  '&amp;': '&',
  '&quot;': '"',
  '&lt;': '<',
  '&gt;': '>',
  '&#9;': '\t',
  '&#13;': '\r',
  '&#10;': '\n',
};

/** Decodes the HTML entities that the engine uses in the attributes of attachment tags. */
export const decodeHtmlEntities = (text: string): string =>
  text.replace(
    /&(?:amp|quot|lt|gt|#9|#13|#10);/g,
    (reference) => characters[reference] ?? reference,
  );
