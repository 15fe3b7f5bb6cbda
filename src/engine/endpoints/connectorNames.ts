let loadNames: () => Promise<unknown> = () => Promise.resolve();

/**
 * Sets the function that loads the connector catalogue. Some service names in it must not be
 * changed by the usual clean-up of names. They have to be known before server names are
 * displayed.
 */
export function setConnectorNamesLoader(loader: () => Promise<unknown>): void {
  loadNames = loader;
}

/** Never rejects. Without the catalogue, server names are only cleaned up. */
export async function waitForConnectorNames(): Promise<void> {
  await loadNames().catch(() => {});
}
