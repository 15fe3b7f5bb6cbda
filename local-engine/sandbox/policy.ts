/** What an app may load and reach, wherever it runs: the sandbox's own files and nothing else. */
export const appPolicy = [
  "default-src 'none'",
  "script-src 'self' 'unsafe-inline' 'unsafe-eval' data: blob:",
  "style-src 'self' 'unsafe-inline' data: blob:",
  'img-src data: blob:',
  "font-src 'self' data: blob:",
  'media-src data: blob:',
  "connect-src 'self' data: blob:",
  'worker-src blob:',
  "frame-src 'none'",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
].join('; ');
