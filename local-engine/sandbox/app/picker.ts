import type { Send } from '../message';
import { describeElement } from './describeElement';

/** Lets the user select an element of the app by mouse, touch or keyboard. */
export function createPicker(send: Send) {
  const marker = document.createElement('tolva-pick');
  marker.style.cssText =
    'all:initial;position:fixed;z-index:2147483647;pointer-events:none;box-sizing:border-box;' +
    'border:2px solid #c9a96e;border-radius:4px;background:rgb(201 169 110 / 18%)';
  let listeners: AbortController | null = null;

  function highlight(event: Event): void {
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
    if (isActive === (listeners !== null)) return;
    listeners?.abort();
    marker.remove();
    listeners = isActive ? new AbortController() : null;
    if (!listeners) return;
    const options = { capture: true, signal: listeners.signal };
    window.addEventListener('pointerover', highlight, options);
    window.addEventListener('focusin', highlight, options);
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
