let focusedId: string | null = null;

/** The catalogue, which opens next, shows this connector. */
export function setCatalogFocus(connectorId: string): void {
  focusedId = connectorId;
}

export function takeCatalogFocus(): string | null {
  const taken = focusedId;
  focusedId = null;
  return taken;
}
