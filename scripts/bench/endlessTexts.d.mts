/** Answers that a careless reader of Markdown, formulas or diagrams never finishes. */
export const endlessTexts: Record<string, string>;
