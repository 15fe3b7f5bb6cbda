import type { WorkspaceParts } from '../screens/useWorkspace';
import { offerNotice } from '../stores/offerNotice';
import { getNoticeTone } from '../theme/noticeTone';

/** In ms. A notice that has been shown for this long counts as read. */
const READING_TIME_MS = 5000;

/**
 * Closes notices that would cover what the user opens: offers when a dialog or another page opens,
 * and read notices about a success also when another chat opens. Errors stay until the user closes
 * them. Returns a function that stops this.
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
  let place = getPlace();
  let { notice } = engine.get();
  let shownAt = performance.now();
  const openedDialogs = new WeakSet<Element>();

  const closeIfRead = () => {
    const isRead = performance.now() - shownAt >= READING_TIME_MS;
    if (notice && isRead && getNoticeTone(notice) === 'success') engine.setNotice(null);
  };
  const closeOffer = () => offerNotice.set({ offer: null });

  const update = () => {
    const last = { notice, place };
    ({ notice } = engine.get());
    place = getPlace();
    if (notice !== last.notice) shownAt = performance.now();
    if (place === last.place) return;
    if (navigation.get().pane !== 'chat') closeOffer();
    closeIfRead();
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
