import { Suspense } from 'react';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { keepScrollPosition } from '../feed/keepScrollPosition';
import { PracticeBanner } from './PracticeBanner';
import { TeammatesWorking } from './TeammatesWorking';
import './ChatBanners.css';

const loadLazyBanners = () => import('./StatusBanners');
const AccountBanners = lazyNamed(loadLazyBanners, 'AccountBanners');
const StatusBanners = lazyNamed(loadLazyBanners, 'StatusBanners');

/**
 * Reports the height of the banners in a CSS variable to the feed and to the notices at the top.
 * Hides the banners if an open keyboard leaves no space for them and the composer.
 */
function reserveBannerSpace(banners: HTMLElement | null) {
  const chat = banners?.closest<HTMLElement>('.chat-screen');
  if (!banners || !chat) return;
  const composer = chat.querySelector<HTMLElement>('.composer-wrap');
  const { style } = document.documentElement;
  let room = 0;
  const measure = () => {
    const { top, height } = banners.getBoundingClientRect();
    // The scroll height is what the composer needs, also while the banners leave it less.
    const end = chat.getBoundingClientRect().bottom - (composer?.scrollHeight ?? 0);
    const fits = top + height <= end;
    banners.classList.toggle('is-away', !fits);
    const newRoom = fits ? height : 0;
    if (newRoom === room) return;
    room = newRoom;
    const feed = chat.querySelector<HTMLElement>('.chat-feed');
    // Scroll anchoring of the browser would correct the position a second time.
    if (feed) feed.style.overflowAnchor = 'none';
    const restorePosition = feed && keepScrollPosition(feed);
    style.setProperty('--banner-room', `${room}px`);
    restorePosition?.();
    if (feed) feed.style.overflowAnchor = '';
  };
  // The observer also reports the initial sizes, before the first paint.
  const observer = new ResizeObserver(measure);
  for (const element of [banners, chat, composer]) if (element) observer.observe(element);
  return () => {
    observer.disconnect();
    style.removeProperty('--banner-room');
  };
}

/** All banners between the header and the conversation. */
export function ChatBanners() {
  return (
    <div className="chat-banners__place">
      <div className="chat-banners" ref={reserveBannerSpace}>
        <Suspense fallback={null}>
          <AccountBanners />
        </Suspense>
        <TeammatesWorking />
        <Suspense fallback={null}>
          <StatusBanners />
        </Suspense>
        <PracticeBanner />
      </div>
    </div>
  );
}
