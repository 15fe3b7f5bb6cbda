/**
 * Limits what an app may load to the sandbox's own files. Their URL is listed instead of 'self':
 * under a host name that the sandbox shares with the client, 'self' would include the engine.
 */
export function createAppPolicy(origin: string): string {
  const files = `${origin}/v1/`;
  return [
    "default-src 'none'",
    `script-src ${files} 'unsafe-inline' 'unsafe-eval' data: blob:`,
    `style-src ${files} 'unsafe-inline' data: blob:`,
    'img-src data: blob:',
    `font-src ${files} data: blob:`,
    'media-src data: blob:',
    `connect-src ${files} data: blob:`,
    'worker-src blob:',
    "frame-src 'none'",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; ');
}
