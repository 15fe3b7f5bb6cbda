/*
 * Fills the cover area of a card. `listingCoverUrl` supplies the address of a picture; if there is
 * none, or the picture fails to load, an icon chosen by `listingTheme` takes its place.
 */
import {
  Bot,
  Briefcase,
  Code,
  Compass,
  Globe,
  type LucideIcon,
  Receipt,
  Shield,
  Sparkles,
  Users,
  Wallet,
} from 'lucide-react';
import { useState } from 'react';
import type { Listing } from './listing';
import { type ListingTheme, listingCoverUrl, listingTheme } from './listingImages';
import './ListingCover.css';

/**
 * The `Record` type makes the compiler demand an icon for each theme, so the lookup below needs no
 * fallback.
 */
const icons: Record<ListingTheme, LucideIcon> = {
  compass: Compass,
  shield: Shield,
  receipt: Receipt,
  globe: Globe,
  briefcase: Briefcase,
  wallet: Wallet,
  sparkles: Sparkles,
  users: Users,
  code: Code,
  bot: Bot,
};

/** The cover picture of a listing, or an icon for its topic if there is none. */
export function ListingCover({ listing }: { listing: Listing }) {
  // Set by the image's error event. The next render then takes the icon branch instead of leaving
  // a broken picture.
  const [hasFailed, setHasFailed] = useState(false);
  const url = listingCoverUrl(listing);
  if (url && !hasFailed) {
    return (
      <img
        className="r19-v2-cover__image"
        src={url}
        alt={listing.title}
        decoding="async"
        onError={() => setHasFailed(true)}
      />
    );
  }
  const theme = listingTheme(listing);
  const Icon = icons[theme];
  return (
    <div className="r19-v2-cover__theme" data-r19-theme={theme} aria-hidden="true">
      <Icon size={24} strokeWidth={1.75} />
    </div>
  );
}
