/** This much of a long name stays visible, in pixels. */
const MIN_NAME_WIDTH = 160;

/**
 * Moves the header's tools step by step to the conversation menu until the bot's name is
 * readable. How much space is needed depends on the language, the model's name and the badges.
 */
export function collapseHeaderTools(header: HTMLElement): () => void {
  const heading = header.querySelector('h1') as HTMLElement;
  const tools = header.querySelector('.chat-heading__actions') as HTMLElement;
  const isCut = (name: Element) => name.clientWidth < Math.min(name.scrollWidth, MIN_NAME_WIDTH);
  const needsSpace = () =>
    [...header.querySelectorAll('h1, .r18-head-pill__name')].some(isCut) ||
    tools.getBoundingClientRect().right > header.getBoundingClientRect().right;
  const update = () => {
    header.dataset.folded = '';
    for (const step of ['1', '2', '3', '4', '5', '6']) {
      if (!needsSpace()) return;
      header.dataset.folded += ` ${step}`;
    }
  };
  const observer = new ResizeObserver(update);
  for (const element of [header, heading, tools]) observer.observe(element);
  return () => observer.disconnect();
}
