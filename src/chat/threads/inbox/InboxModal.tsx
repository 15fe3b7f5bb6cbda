/*
 * Shows the entries of the workspace store in a dialog, with a filter, a refresh button and a
 * button that marks everything as read. The entries, the unread count and the load error come from
 * the store, and only the filter is kept here. The toolbar and all rows share one actions object,
 * so a running action disables the buttons of both.
 */
import { Bell, CheckCheck } from 'lucide-react';
import { useMemo, useState } from 'react';
import { focusComposerOnDesktop } from '../../../composer';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { AppModal } from '../../../shell/kit/AppModal';
import { Button } from '../../../shell/kit/Button';
import { EmptyState } from '../../../shell/kit/EmptyState';
import { FormError } from '../../../shell/kit/FormError';
import { Panel } from '../../../shell/kit/Panel';
import { RefreshButton } from '../../../shell/kit/RefreshButton';
import { useListFocus } from '../../../shell/kit/useListFocus';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { useInboxActions } from '../../../shell/stores/useInboxActions';
import { InboxRow } from './InboxRow';
import './InboxModal.css';

export interface InboxModalProps {
  onClose: () => void;
}

/** Sorts the items by time, the newest first. Finished items are left out unless requested. */
export const sortInbox = (inbox: InboxItem[], showsDone: boolean): InboxItem[] =>
  inbox.filter((item) => showsDone || !item.done).sort((one, other) => other.at - one.at);

/** Questions, approvals and answers that wait for the user. */
export function InboxModal({ onClose }: InboxModalProps) {
  const { t } = useI18n();
  const { engine, workspaceStore } = useWorkspace();
  const inbox = useStore(workspaceStore, (state) => state.inbox);
  const count = useStore(workspaceStore, (state) => state.inboxCount);
  const loadError = useStore(workspaceStore, (state) => state.inboxError);
  // Not saved anywhere, so the dialog starts with the unfinished entries each time it is mounted.
  const [showsDone, setShowsDone] = useState(false);
  // The dialog is closed first and the composer is focused afterwards, so the focus ends up where
  // the user can answer.
  const actions = useInboxActions(engine, workspaceStore, () => {
    onClose();
    focusComposerOnDesktop();
  });
  // The row buttons are disabled during an action and a disabled button cannot keep the focus. The
  // hook therefore gets the busy state, and its ref goes to the panel, whose tabIndex of -1 lets
  // code focus it without adding a tab stop.
  const feed = useListFocus<HTMLElement>(actions.running !== null);
  // The filter step in sortInbox creates a new array, so sorting does not reorder the one in the
  // store. Times of 1, 3 and 0 come out as 3, 1, 0.
  const items = useMemo(() => sortInbox(inbox, showsDone), [inbox, showsDone]);

  // Builds one of the two filter buttons. isDoneShown is the value this button sets, showsDone the
  // current one, and the button counts as pressed when they are equal.
  const filter = (isDoneShown: boolean, label: string) => (
    <button
      type="button"
      className={showsDone === isDoneShown ? 'is-active' : undefined}
      aria-pressed={showsDone === isDoneShown}
      onClick={() => setShowsDone(isDoneShown)}
    >
      {label}
    </button>
  );
  // The button for marking everything depends on the stored count, not on the visible items, so
  // the filter does not affect it. The empty text does depend on the filter, because a list
  // without active entries may still have finished ones.
  return (
    <AppModal
      title={t('Ждёт вашего ответа')}
      eyebrow={t('Входящие · непрочитанных: {value0}', { value0: count })}
      className="inbox-modal"
      onClose={onClose}
    >
      <div className="inbox-toolbar">
        <div className="inbox-toolbar__filter">
          {filter(false, t('Активные'))}
          {filter(true, t('Все, включая завершённые'))}
        </div>
        <RefreshButton onRefresh={() => workspaceStore.loadInbox()} />
        <Button
          variant="ghost"
          size="sm"
          disabled={count === 0 || actions.running !== null}
          onClick={actions.readAll}
        >
          <CheckCheck size={14} aria-hidden="true" />
          {t('Прочитать всё')}
        </Button>
      </div>
      <Panel
        ref={feed}
        className="inbox-feed"
        tabIndex={-1}
        error={loadError}
        onRetry={workspaceStore.loadInbox}
        empty={
          items.length === 0 && (
            <EmptyState
              icon={<Bell />}
              title={t('Сейчас вас ничего не ждёт')}
              description={
                showsDone
                  ? t('Записей Inbox пока нет.')
                  : t('Здесь появятся новые вопросы, подтверждения и ответы ботов.')
              }
            />
          )
        }
      >
        <ul className="rows rows--plain">
          {items.map((item) => (
            <InboxRow key={item.id} item={item} actions={actions} />
          ))}
        </ul>
      </Panel>
      {actions.error && <FormError>{actions.error}</FormError>}
    </AppModal>
  );
}
