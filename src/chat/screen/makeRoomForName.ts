/** So much of a long name must be seen. */
const READABLE = 160;

/**
 * Folds the header's tools into the conversation menu, step by step, until the bot's name can be
 * read: how long their texts are depends on the language, the model and who lends the bot.
 */
export function makeRoomForName(header: HTMLElement): () => void {
  const heading = header.querySelector('h1') as HTMLElement;
  const tools = header.querySelector('.chat-heading__actions') as HTMLElement;
  const isCut = (name: Element) => name.clientWidth < Math.min(name.scrollWidth, READABLE);
  const isCramped = () =>
    [...header.querySelectorAll('h1, .r18-head-pill__name')].some(isCut) ||
    tools.getBoundingClientRect().right > header.getBoundingClientRect().right;
  const fold = () => {
    header.dataset.folded = '';
    for (const step of ['1', '2', '3', '4', '5', '6']) {
      if (!isCramped()) return;
      header.dataset.folded += ` ${step}`;
    }
  };
  const sizes = new ResizeObserver(fold);
  for (const part of [header, heading, tools]) sizes.observe(part);
  return () => sizes.disconnect();
}
