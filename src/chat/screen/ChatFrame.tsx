/*
 * Wraps the chat in one `section` that carries what the styles need: classes for the state of the
 * outbox and the models, and the accent as data attributes and inline styles. The same element has
 * the handlers for dragged files, so its whole area accepts them and hands them to
 * `attachments.attach`. `DropZone` is rendered only during a drag.
 */
import { type ReactNode, Suspense, useMemo } from 'react';
import { spreadEyeFamilies } from '../../bots/eye/model/spreadEyeFamilies';
import { useI18n } from '../../i18n/I18nProvider';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useFileDrop } from '../../shell/kit/useFileDrop';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { useIsEmptyThread } from '../feed/FeedStart';
import { useChatAccent } from './chatAccent';
import './ChatFrame.css';

const DropZone = lazyNamed(() => import('./DropZone'), 'DropZone');

/**
 * Returns a colour family that distinguishes the selected bot from the bots next to it in the
 * list.
 */
function useDistinctColorFamily(): string | undefined {
  const { engine } = useChat();
  const bots = useStore(engine, (state) => state.bots);
  const botId = useStore(engine, (state) => state.selectedBot?.id);
  return useMemo(() => {
    const seeds = bots.map((bot) => bot.id || bot.name);
    // `seeds` has the order of `bots`, so the third bot finds its family at index 2. Sorting or
    // filtering only one of the lists would mix up the colours. If no bot matches, `findIndex`
    // returns -1 and the result is undefined.
    return spreadEyeFamilies(seeds, 1)[bots.findIndex((bot) => bot.id === botId)];
  }, [bots, botId]);
}

/**
 * The root element of the chat, with its accent colour, its state classes and the drop area for
 * files.
 */
export function ChatFrame({ children }: { children: ReactNode }) {
  const { t } = useI18n();
  const { engine, outbox, readiness, attachments } = useChat();
  const bot = useStore(engine, (state) => state.selectedBot);
  const isLoading = useStore(engine, (state) => state.loading);
  // The class outlasts the offline phase: with 2 messages still queued it stays, and at 0 it goes.
  const hasOutboxBanner = useStore(outbox, (state) => state.offline || state.queuedCount > 0);
  const hasNoModel = useStore(readiness, (state) => state.hasNoModel);
  const isEmpty = useIsEmptyThread();
  const accent = useChatAccent(bot, useDistinctColorFamily());
  const drop = useFileDrop(attachments.attach);
  // A condition that is not met leaves `false` in the list, which the filter removes before
  // joining. The onboarding class also waits for loading to end, so it does not appear for a
  // thread whose messages are still on their way.
  const className = [
    'chat-screen',
    hasOutboxBanner && 'has-outbox-banner',
    hasNoModel && isEmpty && !isLoading && 'is-model-onboarding-825',
  ];
  return (
    <section
      className={className.filter(Boolean).join(' ')}
      aria-label={t('Диалог с Tolva')}
      data-chat-accent={accent.preference}
      data-chat-accent-family={accent.preference === 'bot' ? accent.family : 'gold'}
      style={accent.style}
      {...drop.handlers}
    >
      <Suspense fallback={null}>{drop.isDragged && <DropZone />}</Suspense>
      {children}
    </section>
  );
}
