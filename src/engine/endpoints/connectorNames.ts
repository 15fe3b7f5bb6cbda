let load: () => Promise<unknown> = () => Promise.resolve();

/**
 * The connector catalogue registers names that are shown unchanged. Its area hands in the load
 * here, so that a server bears the same label in every answer.
 */
export function setConnectorNamesLoad(next: () => Promise<unknown>): void {
  load = next;
}

/** Never rejects: without the catalogue the names are merely cleaned. */
export async function connectorNamesReady(): Promise<void> {
  await load().catch(() => {});
}
