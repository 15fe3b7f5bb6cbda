/** A careful guess: other scripts than Latin take more of a model's window. */
export const countTokens = (text: string): number => Math.ceil(Buffer.byteLength(text) / 3.2);
