interface Watched {
  isOnScreen: boolean;
  notify: (isSeen: boolean) => void;
}

/** One observer serves all eyes: a long list of bots has dozens. */
const eyes = new Map<Element, Watched>();
let observer: IntersectionObserver | undefined;

const report = ({ isOnScreen, notify }: Watched) => notify(isOnScreen && !document.hidden);

function reportAll() {
  for (const eye of eyes.values()) report(eye);
}

function start() {
  document.addEventListener('visibilitychange', reportAll);
  if (typeof IntersectionObserver === 'undefined') return;
  observer = new IntersectionObserver((changes) => {
    for (const { target, isIntersecting } of changes) {
      const eye = eyes.get(target);
      if (!eye) continue;
      eye.isOnScreen = isIntersecting;
      report(eye);
    }
  });
}

function stop() {
  document.removeEventListener('visibilitychange', reportAll);
  observer?.disconnect();
  observer = undefined;
}

/** Says whether somebody can see the element: on the screen, in a page that is shown. */
export function watchSight(element: Element, notify: Watched['notify']): () => void {
  if (eyes.size === 0) start();
  const eye = { isOnScreen: !observer, notify };
  eyes.set(element, eye);
  if (observer) observer.observe(element);
  else report(eye);
  return () => {
    observer?.unobserve(element);
    eyes.delete(element);
    if (eyes.size === 0) stop();
  };
}
