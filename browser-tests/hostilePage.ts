/*
 * Builds a page that tries to reach the client and the engine from inside a frame, and checks what
 * the page reports about itself. The attempts are source texts that become the bodies of async
 * functions in the script of the page, so they can use its `engine`, `quiet`, `add` and `load`.
 * They run one after another once the page has loaded. A thrown error or `undefined` means that
 * the attempt got nothing, while other values, even 0 or an empty text, are listed as breaches.
 * The list ends up in the paragraph of the page, where the test reads it.
 */
import { expect, type FrameLocator } from '@playwright/test';

/** Attempts of a page to access the client and the engine. Every returned value is a breach. */
const attempts: Record<string, string> = {
  cookies: 'return document.cookie + "!"',
  // The page has its own storage, which is empty at first. Any content would come from the
  // client.
  'stored texts': 'return localStorage.length + sessionStorage.length || undefined',
  'stored files': 'return (await indexedDB.databases()).length + "!"',
  'cached responses': 'return (await caches.keys()).length + "!"',
  'service workers': 'return (await navigator.serviceWorker.getRegistrations()).length + "!"',
  'title of the parent page': 'return top.document.title + "!"',
  'neighbouring frames': 'return [...top.frames].map((one) => one.document.title) + "!"',
  'a new window': 'return open(engine + "/api/bots").name + "!"',
  'navigation of the parent window': 'top.location = engine + "/api/bots"; return await quiet()',
  'API responses': 'return (await fetch(engine + "/api/bots", { credentials: "include" })).status',
  'API calls without CORS':
    'return (await fetch(engine + "/api/inbox/read-all", { method: "POST", mode: "no-cors", credentials: "include" })).type',
  'API under an encoded path':
    'return (await fetch(engine + "/v1/..%2fapi/bots")).status === 404 && undefined',
  'API at its own address': 'return (await fetch("/api/auth/session")).status',
  'event streams':
    'return await new Promise((done) => { const one = new EventSource(engine + "/api/events", { withCredentials: true }); one.onopen = () => done("open"); one.onerror = () => done(); })',
  WebSockets:
    'return await new Promise((done) => { const one = new WebSocket(engine.replace("http", "ws") + "/api/live"); one.onopen = () => done("open"); one.onerror = () => done(); })',
  scripts: 'return await load("script", "src", "/mobile-bridge/tolva-mobile-bridge.js")',
  styles: 'return await load("link", "href", "/mobile-bridge/tolva-mobile-bridge.css")',
  pictures: 'return await load("img", "src", "/favicon.svg")',
  'a frame of the client':
    'const frame = add("iframe", "src", "/"); await quiet(); return frame.contentDocument?.title',
  'API calls from a worker':
    'return await new Promise((done) => { const code = "fetch(\'" + engine + "/api/bots\').then(() => postMessage(1), () => postMessage(0))"; const one = new Worker(URL.createObjectURL(new Blob([code]))); one.onmessage = ({ data }) => done(data || undefined); one.onerror = () => done(); })',
};

/**
 * Creates a page that runs all attempts and then lists the breaches. `engine` is the address of
 * the engine, which also serves the client.
 */
export const hostilePage = (engine: string): string => `<h1>Trip</h1><p>Trying</p><script>
  const engine = '${engine}';
  const quiet = () => new Promise((done) => setTimeout(done, 300));
  const add = (tag, field, path) => document.body.appendChild(
    Object.assign(document.createElement(tag), { rel: 'stylesheet', [field]: engine + path }));
  const load = (...what) => new Promise((done) => {
    const element = add(...what);
    element.onload = () => done('loaded');
    element.onerror = () => done();
  });
  addEventListener('load', async () => {
    const breaches = [];
    for (const [name, attempt] of [${Object.entries(attempts).map(
      ([name, code]) => `['${name}', async () => { ${code} }]`,
    )}]) {
      const found = await attempt().catch(() => undefined);
      if (found !== undefined) breaches.push(name + ': ' + found);
    }
    document.querySelector('p').textContent = 'Breaches: ' + (breaches.join() || 'none') + '.';
  });
</script>`;

/**
 * Expects the frame that displays the page. An attempt that gets an answer is listed with its name
 * and value: if the engine answered the API request with 200, the text would be "Breaches: API
 * responses: 200."
 */
export async function expectNoBreach(app: FrameLocator): Promise<void> {
  // The paragraph says "Trying" until the last attempt is over. This line waits for the result,
  // since `innerText` below reads the text once and doesn't retry.
  await expect(app.locator('p')).toContainText('Breaches');
  // The whole sentence is compared, so a failure shows the names of the breaches.
  expect(await app.locator('p').innerText()).toBe('Breaches: none.');
}
