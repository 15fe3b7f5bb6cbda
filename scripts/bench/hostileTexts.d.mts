/** Texts that take a careless parser of Markdown, formulas or diagrams almost endless time. */
export const hostileTexts: Record<string, string>;
