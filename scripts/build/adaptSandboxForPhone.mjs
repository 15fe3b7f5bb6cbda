/**
 * Adapts the script of live apps for the phone app. There, pages without an origin cannot load
 * files with CORS, but scripts without the `crossorigin` attribute still run.
 */
export function adaptSandboxForPhone(script) {
  const attribute = ' crossorigin="anonymous"';
  if (!script.includes(attribute))
    throw new Error('The sandbox script has no crossorigin attribute.');
  return script.replaceAll(attribute, '');
}
