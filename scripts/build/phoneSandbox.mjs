/** The script of live apps as the phone app carries it. Inside the app no file may be read by pages
 * without an origin, but scripts run there all the same. */
export function phoneSandbox(script) {
  const wish = ' crossorigin="anonymous"';
  if (!script.includes(wish)) throw new Error('The sandbox asks for its libraries in another way.');
  return script.replaceAll(wish, '');
}
