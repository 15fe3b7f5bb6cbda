/**
 * What an app may load and reach, wherever it runs: the sandbox's own files and nothing else. They are
 * named, since under a name that the sandbox shares with the client 'self' would mean the engine.
 */
export function appPolicy(origin: string): string {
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
