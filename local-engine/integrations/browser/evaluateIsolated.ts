import { createRequire } from 'node:module';
import type { ElementHandle, Locator } from 'playwright-core';

/** A menu, a list or a dialog that a press has opened. */
export interface Layer {
  box: Element;
  opener: Element;
}

/** Returns the layer in which an element lies. A longer path begins with the element. */
export type FindLayer = (path: EventTarget[]) => Layer | null;

/** Notes what is pressed in a page, because menus and questions do not say what they are about. */
function watchPresses(): FindLayer {
  const menus = '[role=menu], [role=listbox], [popover]';
  const layers = `dialog, [role=dialog], [role=alertdialog], [aria-modal=true], ${menus}`;
  let opener: Element | null = null;
  let earlier = new Set<Element>();
  const findLayer: FindLayer = (path) => {
    const box = path.find((one): one is Element => one instanceof Element && one.matches(layers));
    return box && opener && !earlier.has(box) ? { box, opener } : null;
  };
  const note = (event: Event) => {
    const path = event.composedPath();
    // What is pressed in a layer still belongs to its opener.
    if (!event.isTrusted || findLayer(path)) return;
    const open = [...document.querySelectorAll(layers)].filter((one) => one.checkVisibility());
    // The next press can move an open menu to another entry.
    earlier = new Set(open.filter((one) => !opener || earlier.has(one) || !one.matches(menus)));
    opener = path[0] as Element;
  };
  addEventListener('pointerdown', note, true);
  return findLayer;
}

const ENGINE = 'tolva';

/**
 * Runs a function for an element in a world of its own, and puts the result into an element that
 * is not part of the page. Playwright offers no other way to use the isolated world.
 */
const engineScript = `((findLayer) => ({
  query(element, body) {
    const { source, argument } = JSON.parse(body);
    const result = (0, eval)('(' + source + ')')(element, argument, findLayer);
    const answer = document.createElement('pre');
    answer.textContent = JSON.stringify(result ?? null);
    return answer;
  },
  queryAll(element, body) {
    return [this.query(element, body)];
  },
}))((${watchPresses})())`;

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
 * approval or a secret depends. The function cannot be asynchronous.
 */
export async function evaluateIsolated<Result, Argument>(
  target: Locator | ElementHandle,
  read: (element: Element, argument: Argument, findLayer: FindLayer) => Result,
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
