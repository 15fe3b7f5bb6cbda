import type { Send } from '../message';
import { describeElement } from './describeElement';

/** Lets the user point at one element of the app, by mouse, touch or keyboard. */
export function createPicker(send: Send) {
  const marker = document.createElement('tolva-pick');
  marker.style.cssText =
    'all:initial;position:fixed;z-index:2147483647;pointer-events:none;box-sizing:border-box;' +
    'border:2px solid #c9a96e;border-radius:4px;background:rgb(201 169 110 / 18%)';
  let listening: AbortController | null = null;

  function mark(event: Event): void {
    const { left, top, width, height } = (event.target as Element).getBoundingClientRect();
    Object.assign(marker.style, {
      left: `${left}px`,
      top: `${top}px`,
      width: `${width}px`,
      height: `${height}px`,
    });
    document.documentElement.append(marker);
  }

  function pick(event: Event): void {
    event.preventDefault();
    event.stopImmediatePropagation();
    setActive(false);
    send({ type: 'tolva-canvas:picked', ...describeElement(event.target as Element) });
  }

  function setActive(isActive: boolean): void {
    if (isActive === (listening !== null)) return;
    listening?.abort();
    marker.remove();
    listening = isActive ? new AbortController() : null;
    if (!listening) return;
    const options = { capture: true, signal: listening.signal };
    window.addEventListener('pointerover', mark, options);
    window.addEventListener('focusin', mark, options);
    window.addEventListener('click', pick, options);
    window.addEventListener(
      'keydown',
      (event) => {
        if (event.key === 'Enter') pick(event);
      },
      options,
    );
  }

  return { setActive };
}
