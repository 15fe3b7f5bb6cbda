const heights = ['--mobile-vvh-w1', '--tolva-vvh'];
const offset = '--tolva-vv-top';
/** A phone with its keyboard open shows less than this, and without it more. */
const scarceHeight = 520;
/** Closer to its end than this, the feed was being followed. */
const followDistance = 160;

function keepFeedAtEnd(): void {
  const feed = document.querySelector('.app-shell--mobile-w1 .chat-feed');
  if (!feed) return;
  const distance = feed.scrollHeight - feed.scrollTop - feed.clientHeight;
  if (distance < followDistance) feed.scrollTop = feed.scrollHeight;
}

/** Tells the styles which part of the page the keyboard leaves visible, until it is stopped. */
export function followVisibleArea(area: VisualViewport): () => void {
  const root = document.documentElement;
  let frame = 0;
  const write = () => {
    for (const name of heights) root.style.setProperty(name, `${Math.round(area.height)}px`);
    // Before the keyboard has come nothing may move: the finger is still on the field.
    root.toggleAttribute('data-room-is-scarce', area.height < scarceHeight);
    root.style.setProperty(offset, `${Math.max(0, Math.round(area.offsetTop))}px`);
    keepFeedAtEnd();
  };
  const writeSoon = () => {
    window.cancelAnimationFrame(frame);
    frame = window.requestAnimationFrame(write);
  };

  root.dataset.tolvaKbd = 'true';
  write();
  area.addEventListener('resize', writeSoon);
  area.addEventListener('scroll', writeSoon);
  return () => {
    window.cancelAnimationFrame(frame);
    area.removeEventListener('resize', writeSoon);
    area.removeEventListener('scroll', writeSoon);
    for (const name of [...heights, offset]) root.style.removeProperty(name);
    root.removeAttribute('data-room-is-scarce');
    delete root.dataset.tolvaKbd;
  };
}
