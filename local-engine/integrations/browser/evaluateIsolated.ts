import { createRequire } from 'node:module';
import type { ElementHandle, Locator, Page } from 'playwright-core';
import { scaleTimeout } from '../../base/scaleTimeout';
import pageScript from './page/index.ts?script';

/** What functions can use in a page. */
export type PageScript = typeof import('./page/index');

const ENGINE = 'tolva';

/**
 * Runs a function for an element in a world of its own, and puts the result into an element that
 * is not part of the page. Playwright offers no other way to use the isolated world.
 */
const engineScript = `((page) => ({
  query(element, body) {
    const { source, argument } = JSON.parse(body);
    const result = (0, eval)('(' + source + ')')(element, argument, page);
    const answer = document.createElement('pre');
    answer.textContent = JSON.stringify(result ?? null);
    return answer;
  },
  queryAll(element, body) {
    return [this.query(element, body)];
  },
}))(${pageScript})`;

const requireLibrary = createRequire(import.meta.url);
let registration: Promise<void> | undefined;

/** Pages in which Playwright has already looked for an element do not get the engine any more. */
export function registerIsolatedEngine(): Promise<void> {
  // Playwright is large, so it is only loaded with the first browser.
  const { selectors }: typeof import('playwright-core') = requireLibrary('playwright-core');
  registration ??= selectors.register(ENGINE, engineScript, { contentScript: true });
  return registration;
}

/**
 * Like `locator.evaluate()`, but the scripts of the page cannot change the result: they see neither
 * the function nor the objects that it uses, only the elements. Use it for everything on which an
 * approval or a secret depends. The function cannot be asynchronous, and only use what stands in the
 * folder `page`.
 */
export async function evaluateIsolated<Result, Argument>(
  target: Locator | ElementHandle,
  read: (element: Element, argument: Argument, page: PageScript) => Result,
  argument: Argument,
  options: { timeout: number },
): Promise<Result> {
  await registerIsolatedEngine();
  const body = JSON.stringify({ source: read.toString(), argument });
  const selector = `${ENGINE}=${body}`;
  const reading =
    'ownerFrame' in target
      ? target
          .waitForSelector(selector, { state: 'attached', ...options })
          .then((answer) => answer.textContent())
      : target.locator(selector).textContent(options);
  const answer = await reading.catch(({ name }: Error) => {
    // The original error quotes the selector, which holds the argument.
    throw Object.assign(new Error('The page does not react.'), { name });
  });
  return JSON.parse(answer ?? 'null');
}

const FRAME_TIMEOUT_MS = scaleTimeout(1000);

/** Reads a page and its frames. Throws if it does not answer, as while it asks something. */
export async function evaluateInFrames<Result, Argument>(
  page: Page,
  read: (_: Element, argument: Argument, script: PageScript) => Result[],
  argument: Argument,
): Promise<Result[]> {
  const answers = page.frames().map((frame, index) => {
    const options = { timeout: FRAME_TIMEOUT_MS };
    const answer = evaluateIsolated(frame.locator(':root'), read, argument, options);
    return index === 0 ? answer : answer.catch(() => []);
  });
  return (await Promise.all(answers)).flat();
}
