// Which addresses may receive a key: only over TLS, or within this computer. The client checks its
// forms with these functions, the engine what is sent to it.

function isSecure({ protocol, hostname }: URL, localHosts: string[]): boolean {
  return protocol === 'https:' || (protocol === 'http:' && localHosts.includes(hostname));
}

/** Returns why an MCP server cannot have this address, or null if it can. */
export function checkMcpServerUrl(address: string): 'url' | 'url-credentials' | null {
  if (!URL.canParse(address)) return 'url';
  const url = new URL(address);
  if (url.username || url.password) return 'url-credentials';
  return isSecure(url, ['127.0.0.1', 'localhost']) ? null : 'url';
}

/** Whether a voice service can have this address. */
export const isLocalOrHttpsEndpoint = (address: string): boolean =>
  URL.canParse(address) && isSecure(new URL(address), ['127.0.0.1', 'localhost', '[::1]']);
