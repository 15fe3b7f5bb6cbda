/*
 * Provides the small pieces that the pills and the dialog share: an icon for the state of an
 * exchange, the avatar of a bot, and both sides joined by an arrow.
 */
import { ArrowRight, Check, CircleAlert, Clock } from 'lucide-react';
import { ChatMascot } from '../../../bots/avatar/ChatMascot';
import type { Bot } from '../../../engine/records/types';
import { Spinner } from '../../../shell/kit/Spinner';
import type { DelegationExchange, ExchangeState } from './exchanges';

export function ExchangeIcon({ state }: { state: ExchangeState }) {
  if (state === 'working') return <Spinner />;
  // Queued, waiting and needs-you all get the clock; only the class name tells them apart.
  const Icon = state === 'done' ? Check : state === 'failed' ? CircleAlert : Clock;
  return <Icon className={`exchange-icon is-${state}`} aria-hidden="true" />;
}

interface SideProps {
  side: { botId?: string; name: string };
  bots: Bot[];
}

/**
 * The avatar of a bot that gives or receives a task. If the bot has been deleted, the avatar is
 * derived from its name.
 */
export function TeammateAvatar({ side, bots }: SideProps) {
  // A side without a bot id or with an unknown one finds nothing, and the avatar below is then
  // drawn from the name.
  const bot = bots.find(({ id }) => id === side.botId);
  return <ChatMascot bot={bot ?? { id: '', name: side.name, busy: false, tasks: [] }} size={20} />;
}

/**
 * Without an asker the arrow is dropped too, leaving just the helper.
 */
export function ExchangePair({ exchange, bots }: { exchange: DelegationExchange; bots: Bot[] }) {
  const { asker, helper } = exchange;
  return (
    <>
      {asker && (
        <>
          <TeammateAvatar side={asker} bots={bots} />
          <span className="exchange-name">{asker.name}</span>
          <ArrowRight aria-hidden="true" />
        </>
      )}
      <TeammateAvatar side={helper} bots={bots} />
      <span className="exchange-name">{helper.name}</span>
    </>
  );
}
