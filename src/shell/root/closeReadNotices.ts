import type { WorkspaceParts } from '../screens/useWorkspace';
import { offerNotice } from '../stores/offerNotice';
import { getNoticeTone } from '../theme/noticeTone';

/** In ms. A notice that has been shown for this long counts as read. */
const READING_TIME_MS = 5000;

/**
 * Closes notices that would cover what the user wants to see: offers when a dialog or another page
 * opens, and read notices about a success also when another chat opens or a message is sent. Errors
 * stay until the user closes them. Returns a function that stops this.
 */
export function closeReadNotices({
  engine,
  navigation,
  reports,
}: Pick<WorkspaceParts, 'engine' | 'navigation' | 'reports'>): () => void {
  const getPlace = () => {
    const { pane, stageView } = navigation.get();
    return [pane, stageView, engine.get().selection?.threadId, reports.get().openRoomId].join();
  };
  const getSentId = () => engine.get().selectedMessages.findLast(({ role }) => role === 'user')?.id;
  let place = getPlace();
  let sentId = getSentId();
  let { notice } = engine.get();
  let shownAt = performance.now();
  const openedDialogs = new WeakSet<Element>();

  const closeIfRead = () => {
    const isRead = performance.now() - shownAt >= READING_TIME_MS;
    if (notice && isRead && getNoticeTone(notice) === 'success') engine.setNotice(null);
  };
  const closeOffer = () => offerNotice.set({ offer: null });

  const update = () => {
    const last = { notice, place, sentId };
    ({ notice } = engine.get());
    place = getPlace();
    sentId = getSentId();
    if (notice !== last.notice) shownAt = performance.now();
    if (place !== last.place && navigation.get().pane !== 'chat') closeOffer();
    if (place !== last.place || sentId !== last.sentId) closeIfRead();
  };
  // Every modal dialog takes the focus when it opens, and menus are not modal.
  const onFocus = ({ target }: FocusEvent) => {
    const dialog = (target as Element).closest('[aria-modal="true"]');
    if (!dialog || openedDialogs.has(dialog)) return;
    openedDialogs.add(dialog);
    closeOffer();
    closeIfRead();
  };

  const unsubscribers = [engine, navigation, reports].map((store) => store.subscribe(update));
  document.addEventListener('focusin', onFocus);
  return () => {
    for (const stop of unsubscribers) stop();
    document.removeEventListener('focusin', onFocus);
  };
}
