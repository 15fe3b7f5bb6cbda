interface ObservedElement {
  isOnScreen: boolean;
  notify: (isSeen: boolean) => void;
}

/** All eyes share one observer, because a long list of bots has dozens of them. */
const observedElements = new Map<Element, ObservedElement>();
let observer: IntersectionObserver | undefined;

const notifyVisibility = ({ isOnScreen, notify }: ObservedElement) =>
  notify(isOnScreen && !document.hidden);

function notifyAll() {
  for (const eye of observedElements.values()) notifyVisibility(eye);
}

function startObserver() {
  document.addEventListener('visibilitychange', notifyAll);
  if (typeof IntersectionObserver === 'undefined') return;
  observer = new IntersectionObserver((changes) => {
    for (const { target, isIntersecting } of changes) {
      const observed = observedElements.get(target);
      if (!observed) continue;
      observed.isOnScreen = isIntersecting;
      notifyVisibility(observed);
    }
  });
}

function stopObserver() {
  document.removeEventListener('visibilitychange', notifyAll);
  observer?.disconnect();
  observer = undefined;
}

/**
 * Reports whether the element is in the viewport of a visible page. Returns a function that stops
 * observing.
 */
export function observeVisibility(element: Element, notify: ObservedElement['notify']): () => void {
  if (observedElements.size === 0) startObserver();
  const observed = { isOnScreen: !observer, notify };
  observedElements.set(element, observed);
  if (observer) observer.observe(element);
  else notifyVisibility(observed);
  return () => {
    observer?.unobserve(element);
    observedElements.delete(element);
    if (observedElements.size === 0) stopObserver();
  };
}
