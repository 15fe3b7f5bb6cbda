/** Whether the user is just now busy with the app, or was less than two seconds ago. */
export function hasRecentActivation(
  lastInteraction: number,
  isFrameFocused: boolean,
  now = Date.now(),
): boolean {
  // Typing in the chat activates the window too, so that counts only with the focus in the frame.
  if (isFrameFocused && navigator.userActivation?.isActive) return true;
  const age = now - lastInteraction;
  return age >= 0 && age < 2000;
}

/** Tells whenever the user touches the app or what stands around it. */
export function watchInteraction(
  block: HTMLElement,
  frame: HTMLIFrameElement,
  onInteraction: () => void,
): () => void {
  const watching = new AbortController();
  const { signal } = watching;
  for (const type of ['pointerdown', 'focusin', 'keydown']) {
    block.addEventListener(type, onInteraction, { capture: true, signal });
  }
  // A click inside the frame shows here only as a lost focus, and only a moment later.
  const onBlur = () =>
    window.setTimeout(() => {
      if (!signal.aborted && document.activeElement === frame) onInteraction();
    });
  window.addEventListener('blur', onBlur, { signal });
  return () => watching.abort();
}
