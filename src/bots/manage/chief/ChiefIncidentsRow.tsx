/*
 * Lists the threads in which the main bot reports failures, each with a count of what is new. The
 * count comes from waiting inbox items or, if there are none, from comparing the thread's update
 * time with the time stored in seenIncidents. Opening a thread writes that time, and the list
 * subscribes to the store, so it recounts at once. The selected thread shows no count and renews
 * its mark whenever it is updated.
 */
import { Bell, TriangleAlert } from 'lucide-react';
import { useEffect } from 'react';
import { asRecord, numberOrNull } from '../../../engine/records/coerce';
import type { Bot, Thread } from '../../../engine/records/types';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { storedValue } from '../../../engine/storedValue';
import { useI18n } from '../../../i18n/I18nProvider';
import { CountBadge } from '../../../shell/kit/CountBadge';
import { Row } from '../../../shell/kit/Row';
import { useStore } from '../../../shell/kit/useStore';
import { getUpdatedAt, incidentThreads } from '../../mainBot';
import './chief.css';

/** When the user last opened each failure thread on this device, by thread id. */
const seenIncidents = storedValue<Record<string, unknown>>({
  key: 'tolva-seq60-incidents-seen',
  initial: {},
  read: (text) => asRecord(JSON.parse(text)),
  write: JSON.stringify,
});

/**
 * Stores the later of the two clocks. If the thread was updated at 1000 and the device's clock
 * says 900, the mark is 1000; with 900 the thread would count as new right after it was opened.
 */
function markIncidentSeen(thread: Thread): void {
  // The engine's clock may be ahead of the device's clock.
  const at = Math.max(Date.now(), getUpdatedAt(thread));
  // Copies the stored record first, so that the marks of the other threads are kept.
  seenIncidents.set({ ...seenIncidents.read(), [thread.threadId]: at });
}

/**
 * Returns the number of waiting inbox items, or else 1 or 0 by the seen mark. With no items, an
 * update at 5 and a mark of 3 give 1; a mark of 5 gives 0, because the comparison is strict. A
 * thread without a mark is compared with 0.
 */
function incidentUnreadCount(
  thread: Thread,
  inbox: InboxItem[],
  seen: Record<string, unknown>,
): number {
  // The mark is ignored while items wait, so after the user leaves the thread its count returns
  // until they are read or done.
  const waiting = inbox.filter(
    ({ read, done, origin }) => !read && !done && origin?.threadId === thread.threadId,
  );
  if (waiting.length > 0) return waiting.length;
  return getUpdatedAt(thread) > (numberOrNull(seen[thread.threadId]) ?? 0) ? 1 : 0;
}

interface ChiefIncidentsRowProps {
  bot: Bot;
  inbox?: InboxItem[] | null;
  selectedThreadId: string | undefined;
  onOpen: (thread: Thread) => void;
  variant?: 'sidebar' | 'home' | 'navigator';
}

interface IncidentProps {
  thread: Thread;
  unread: number;
  isCurrent: boolean;
  onOpen: (thread: Thread) => void;
}

function Incident({ thread, unread, isCurrent, onOpen }: IncidentProps) {
  const { t } = useI18n();
  const updatedAt = thread.updatedAt;
  // Problems that are reported while the thread is open count as seen.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new `updatedAt` means that there is a new message
  useEffect(() => {
    // Runs when the thread becomes current and at each new update time. A replaced thread object
    // with the same time does not write to the storage again.
    if (isCurrent) markIncidentSeen(thread);
  }, [isCurrent, updatedAt]);

  const hasNew = unread > 0;
  // Shown only if the thread is not waiting for the user, because that note takes precedence.
  const defaultNote = hasNew ? t('Есть новое') : t('Сбои ботов, рутин, моделей и лимитов');
  const label = t('Открыть «Проблемы и ошибки»');
  return (
    <Row
      isSelected={isCurrent}
      data-chief60-incident={thread.threadId}
      press={{
        className: hasNew ? 'chief60-inc__row has-new' : 'chief60-inc__row',
        'aria-label': hasNew ? `${label} · ${t('Новых: {value0}', { value0: unread })}` : label,
        // The mark is set here as well as in the effect, so the count clears even if the parent
        // does not select the thread.
        onClick: () => {
          markIncidentSeen(thread);
          onOpen(thread);
        },
      }}
      mark={<TriangleAlert aria-hidden="true" />}
      title={t('Проблемы и ошибки')}
      note={thread.waiting ? t('Ждёт вас') : defaultNote}
      end={
        <>
          {thread.waiting && <Bell size={14} aria-hidden="true" />}
          {hasNew && (
            <CountBadge
              className="chief60-inc__count"
              value={unread}
              max={9}
              data-chief60-unread={unread}
            />
          )}
        </>
      }
    />
  );
}

/** The threads in which the main bot reports failures. */
export function ChiefIncidentsRow({
  bot,
  inbox,
  selectedThreadId,
  onOpen,
  variant = 'sidebar',
}: ChiefIncidentsRowProps) {
  const { t } = useI18n();
  const seen = useStore(seenIncidents, (value) => value);
  const threads = incidentThreads(bot);
  return (
    <section
      className={`chief60-inc chief60-inc--${variant}`}
      data-chief60-incidents={variant}
      aria-label={t('Проблемы и ошибки')}
    >
      {threads.map((thread) => {
        // The current thread gets 0 even if inbox items are unread. This also covers its first
        // render, which happens before the effect has written the mark.
        const isCurrent = thread.threadId === selectedThreadId;
        return (
          <Incident
            key={thread.threadId}
            thread={thread}
            unread={isCurrent ? 0 : incidentUnreadCount(thread, inbox ?? [], seen)}
            isCurrent={isCurrent}
            onOpen={onOpen}
          />
        );
      })}
    </section>
  );
}
