import { isTextField } from './interaction';

export type CaughtTyping = ReturnType<typeof catchTyping>;

/** Keeps what is typed until the page that was pressed has started, or its user has gone elsewhere. */
export function catchTyping() {
  const catching = new AbortController();
  const { signal } = catching;
  let text = '';
  const note = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, target } = event;
    if (isTextField(target)) return leave();
    const isLetter = [...key].length === 1;
    if (ctrlKey || metaKey || (!isLetter && key !== 'Backspace')) return;
    text = isLetter ? text + key : [...text].slice(0, -1).join('');
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  const leave = () => catching.abort();
  window.addEventListener('keydown', note, { capture: true, signal });
  for (const type of ['focusin', 'pointerdown']) {
    window.addEventListener(type, leave, { capture: true, signal });
  }
  return {
    leave,
    /** Hands it over, once and only if the user is still there. */
    handOver(take: (text: string) => void): void {
      if (signal.aborted) return;
      leave();
      take(text);
    },
  };
}
