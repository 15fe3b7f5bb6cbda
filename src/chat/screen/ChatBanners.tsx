import { Suspense } from 'react';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { keepPlace } from '../feed/keepPlace';
import { PracticeBanner } from './PracticeBanner';
import { TeammatesWorking } from './TeammatesWorking';
import './ChatBanners.css';

const later = () => import('./LaterBanners');
const NewsOfTheAccount = lazyNamed(later, 'NewsOfTheAccount');
const LaterBanners = lazyNamed(later, 'LaterBanners');

/**
 * Tells the feed, and notices that come down from above, how much room they take; see the styles.
 * Where an open keyboard leaves no room for both, they give way to the text field.
 */
function keepRoom(banners: HTMLElement | null) {
  const chat = banners?.closest<HTMLElement>('.chat-screen');
  if (!banners || !chat) return;
  const composer = chat.querySelector<HTMLElement>('.composer-wrap');
  const { style } = document.documentElement;
  const measure = () => {
    const feed = chat.querySelector<HTMLElement>('.chat-feed');
    // Some browsers keep the reader's place themselves, and it would move twice.
    if (feed) feed.style.overflowAnchor = 'none';
    const putBack = feed && keepPlace(feed);
    const { top, height } = banners.getBoundingClientRect();
    const end = chat.getBoundingClientRect().bottom - (composer?.offsetHeight ?? 0);
    const fits = top + height <= end;
    banners.classList.toggle('is-away', !fits);
    style.setProperty('--banner-room', `${fits ? height : 0}px`);
    putBack?.();
    if (feed) feed.style.overflowAnchor = '';
  };
  measure();
  const observer = new ResizeObserver(measure);
  for (const part of [banners, chat, composer]) if (part) observer.observe(part);
  return () => {
    observer.disconnect();
    style.removeProperty('--banner-room');
  };
}

/** What the user should know, between header and conversation. */
export function ChatBanners() {
  return (
    <div className="chat-banners__place">
      <div className="chat-banners" ref={keepRoom}>
        <Suspense fallback={null}>
          <NewsOfTheAccount />
        </Suspense>
        <TeammatesWorking />
        <Suspense fallback={null}>
          <LaterBanners />
        </Suspense>
        <PracticeBanner />
      </div>
    </div>
  );
}
