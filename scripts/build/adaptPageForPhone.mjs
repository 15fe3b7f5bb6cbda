/**
 * Adapts the page for the phone app: its policy must allow connections to any HTTPS server,
 * because the user chooses the server.
 */
export function adaptPageForPhone(html) {
  const directive = "connect-src 'self' ";
  if (!html.includes(directive)) throw new Error('The page has no policy to open.');
  return html.replace(directive, `${directive}https: wss: `);
}
