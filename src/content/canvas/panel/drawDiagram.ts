/**
 * Rejects the returned promise for any input, rather than throwing synchronously.
 */
export async function drawDiagram(_code: string): Promise<string> {
  throw new Error('There is no renderer yet.');
}
