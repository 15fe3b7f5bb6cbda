/*
 * Draws a bot as one large button and leaves its behaviour to the caller, which supplies the
 * avatar and the handlers.
 */
import type { ComponentProps, ReactNode } from 'react';
import type { Bot } from '../../../engine/records/types';
import { Screen } from '../../screens/Screen';
import { MainBotStar } from './MainBotStar';
import './BotTile.css';

/**
 * Includes the native button props, so handlers, `title` and `data-*` attributes reach the button
 * through `press`.
 */
interface BotTileProps extends ComponentProps<'button'> {
  bot: Bot;
  avatar: ReactNode;
  isSelected: boolean;
  hasStar?: boolean;
}

/** A pinned bot: its avatar with badges, and its name below. */
export function BotTile({
  bot,
  avatar,
  isSelected,
  hasStar,
  className = '',
  ...press
}: BotTileProps) {
  // `press` is spread after `type` and `aria-current` and can override both. `className` is taken
  // out before and joined with the state classes.
  return (
    <button
      type="button"
      className={`bot-tile ${className}${isSelected ? ' is-selected is-active' : ''}`}
      aria-current={isSelected ? 'page' : undefined}
      {...press}
    >
      <span className="bot-tile__face">
        {avatar}
        {hasStar && <MainBotStar />}
      </span>
      <span className="bot-tile__name">
        {bot.name} <Screen name="BotMark" as="background" props={{ bot }} />
      </span>
      <Screen name="SharedBotBadge" as="background" props={{ bot, compact: true }} />
    </button>
  );
}
