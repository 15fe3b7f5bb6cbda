/** The page as the phone app carries it: its streams and sockets lead to the server that its user chooses. */
export function phonePage(html) {
  const rule = "connect-src 'self' ";
  if (!html.includes(rule)) throw new Error('The page has no policy to open.');
  return html.replace(rule, `${rule}https: wss: `);
}
