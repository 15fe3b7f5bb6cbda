const characters: Record<string, string> = {
  '&amp;': '&',
  '&quot;': '"',
  '&lt;': '<',
  '&gt;': '>',
  '&#9;': '\t',
  '&#13;': '\r',
  '&#10;': '\n',
};

/** The characters behind the references with which the attributes of an attachment's tag are written. */
export const readReferences = (text: string): string =>
  text.replace(
    /&(?:amp|quot|lt|gt|#9|#13|#10);/g,
    (reference) => characters[reference] ?? reference,
  );
