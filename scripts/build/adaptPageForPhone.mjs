/**
 * Adapts the page for the phone app: its content security policy must allow connections to any
 * HTTPS server, because the user chooses the server.
 */
export function adaptPageForPhone(html) {
  const directive = "connect-src 'self' ";
  if (!html.includes(directive))
    throw new Error('The content security policy of the page has no connect-src.');
  return html.replace(directive, `${directive}https: wss: `);
}
