/*
 * Renders the owner's invites, or an empty state that leads to sharing. It connects the rows to
 * the parent: it turns the single open panel into a value for each row, and wraps each row's work
 * in `action.run` under the invite's id. After successful work the row changes at once, and a
 * reload then fetches the current data.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import type { Action } from '../../shell/kit/useAction';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { LinkAudience } from '../LinkAudience';
import { showSharingToast } from '../SharingToastHost';
import { InviteCodeRow } from './InviteCodeRow';
import type { PanelKind } from './InvitePanel';
import type { InviteRow } from './inviteRows';

/** Only one panel is open at a time. `id` is the id of its invite. */
export type OpenPanel = { id: string; kind: PanelKind } | null;

interface InviteListProps {
  invites: InviteRow[];
  panel: OpenPanel;
  onPanelChange: (panel: OpenPanel) => void;
  action: Action;
  onInviteChange: (id: string, changes: Partial<InviteRow>) => void;
  reload: () => Promise<unknown>;
  onShare: () => void;
}

export function InviteList({
  invites,
  panel,
  onPanelChange,
  action,
  onInviteChange,
  reload,
  onShare,
}: InviteListProps) {
  const { t } = useI18n();
  // Must stay above the early return, since React needs the same hooks in the same order on each
  // render.
  const isNew = useJustChanged(invites);
  if (invites.length === 0) {
    return (
      <div data-r19-console-empty="">
        <EmptyState
          compact
          title={t('Пока нет кодов')}
          description={t('Поделитесь ботом — ссылка появится здесь одной строкой.')}
          action={<Button onClick={onShare}>{t('Поделиться ботом')}</Button>}
        />
      </div>
    );
  }
  // Takes the first invite that has a link and is not revoked; a paused one qualifies too. Its
  // link alone feeds `LinkAudience`, however many invites there are.
  const open = invites.find(({ status, link }) => status !== 'revoked' && link);
  return (
    <>
      {open?.link && <LinkAudience url={open.link} />}
      <ul className="rows" data-r19-codes="" data-new={isNew}>
        {invites.map((invite) => {
          const { id } = invite;
          // Hides the outer `open`: here it is the kind of panel open in this row. Asking for the
          // kind that is already open closes it, so 'topup' on an open 'topup' gives null, while
          // 'model' replaces it.
          const open = panel?.id === id ? panel.kind : null;
          return (
            <InviteCodeRow
              key={id}
              invite={invite}
              isBusy={action.running === id}
              panel={open}
              onPanelChange={(kind) => onPanelChange(kind && kind !== open ? { id, kind } : null)}
              runAction={(work, toast, changes) =>
                action.run(id, async () => {
                  // If this throws, none of the steps below run: no toast appears, the panel stays
                  // open and the row keeps its old data.
                  await work();
                  showSharingToast(toast);
                  onPanelChange(null);
                  // Comes before the reload, so that the row shows the new state without waiting
                  // for the request.
                  onInviteChange(id, changes);
                  await reload();
                })
              }
            />
          );
        })}
      </ul>
    </>
  );
}
