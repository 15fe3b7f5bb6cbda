let loadNames: () => Promise<unknown> = () => Promise.resolve();

/**
 * Sets the function that loads the connector catalogue. The catalogue registers names that are
 * shown unchanged, so a server has the same label in every response.
 */
export function setConnectorNamesLoader(loader: () => Promise<unknown>): void {
  loadNames = loader;
}

/** Never rejects. Without the catalogue, server names are only cleaned up. */
export async function waitForConnectorNames(): Promise<void> {
  await loadNames().catch(() => {});
}
