let requestedServer: string | null = null;

/** Opens the settings page with the MCP servers and scrolls to the server with this name. */
export function openServer(openSettings: (tab: string) => void, name: string): void {
  requestedServer = name;
  openSettings('skills');
}

/** Used in place of a server name to open the form for a new server. */
export const NEW_SERVER = '';

export function consumeRequestedServer(): string | null {
  const name = requestedServer;
  requestedServer = null;
  return name;
}
