import { isTextField } from './interaction';

export type CaughtTyping = ReturnType<typeof catchTyping>;

/** Keeps what is typed until the page that was pressed has started, or its user has gone elsewhere. In
 * the card of the page a further press belongs to the first, as in a double-click. */
export function catchTyping(card: Element | null) {
  const catching = new AbortController();
  const { signal } = catching;
  let text = '';
  let presses = 1;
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
  const leaveCard = ({ target }: Event) => {
    if (!card?.contains(target as Element)) leave();
  };
  const notePress = (event: MouseEvent) => {
    presses = event.detail;
    // It would select words around the page.
    event.preventDefault();
  };
  window.addEventListener('focusin', leave, { capture: true, signal });
  window.addEventListener('pointerdown', leaveCard, { capture: true, signal });
  window.addEventListener('mousedown', notePress, { capture: true, signal });
  return {
    leave,
    /** Hands it over, once and only if the user is still there. */
    handOver(take: (text: string, presses: number) => void): void {
      if (signal.aborted) return;
      leave();
      take(text, presses);
    },
  };
}
