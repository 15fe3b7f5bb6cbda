let focusedId: string | null = null;

/** Selects the connector that the catalogue scrolls to when it opens. */
export function setCatalogFocus(connectorId: string): void {
  focusedId = connectorId;
}

export function takeCatalogFocus(): string | null {
  const id = focusedId;
  focusedId = null;
  return id;
}
