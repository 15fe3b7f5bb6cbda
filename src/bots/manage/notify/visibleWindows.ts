import { newUuid } from '../../../engine/newUuid';

const prefix = 'tolva:visible ';
const ownName = prefix + newUuid();

/**
 * Holds a lock while the page is visible, by which the other windows of the browser know that the
 * user sees one. Returns a function that stops this.
 */
export function announceVisibleWindow(): () => void {
  let release = () => {};
  const update = () => {
    release();
    if (document.hidden) return;
    const hidden = new Promise<void>((resolve) => {
      release = resolve;
    });
    void navigator.locks?.request(ownName, () => hidden);
  };
  update();
  document.addEventListener('visibilitychange', update);
  return () => {
    document.removeEventListener('visibilitychange', update);
    release();
  };
}

/** Whether the user sees another window of the browser, which then shows what has happened. */
export async function isOtherWindowVisible(): Promise<boolean> {
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  return held.some(({ name = '' }) => name.startsWith(prefix) && name !== ownName);
}
