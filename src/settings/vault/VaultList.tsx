/*
 * Turns the vault listing into rows, with secrets first and logins after them, once filterVault
 * has applied the type filter and the search. It holds no state of its own: a replace button
 * passes the record up as an editor target, and a delete button dispatches 'tap' to the parent's
 * reducer. The deletion state that comes back decides which row shows the confirmation card in
 * place of its delete button.
 */
import { KeyRound, Trash2, UserRound } from 'lucide-react';
import type { Dispatch, ReactNode } from 'react';
import type { VaultListing, VaultLogin, VaultSecret } from '../../engine/records/workspaceTypes';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { VaultDeleteConfirm } from './VaultDeleteConfirm';
import type { VaultTarget } from './VaultEditor';
import {
  filterVault,
  isDeletableVaultItem,
  type VaultDeleteAction,
  type VaultDeleteState,
  type VaultFilter,
  type VaultKind,
} from './vaultRules';

interface VaultListProps {
  listing: VaultListing;
  filter: VaultFilter;
  search: string;
  /**
   * One state serves the whole list, so at most one deletion is open at a time; a tap on another
   * row moves the confirmation there.
   */
  deletion: VaultDeleteState;
  dispatch: Dispatch<VaultDeleteAction>;
  onReplace: (target: VaultTarget) => void;
  /**
   * Takes no arguments, because the kind and id to delete are already in the deletion state.
   */
  onDelete: () => void;
}

export function VaultList({
  listing,
  filter,
  search,
  deletion,
  dispatch,
  onReplace,
  onDelete,
}: VaultListProps) {
  const { t } = useI18n();
  // Needed only by the confirmation card, which names the bots that lose access.
  const bots = useStore(useWorkspace().engine, (state) => state.bots);
  const { secrets, logins } = filterVault(listing, filter, search);

  // Joins source, access and last use into one line. With no source, two allowed bots and no
  // recorded use, it gives the default source name, a bot count of 2 and the text for "not used
  // yet". The list is renamed to allowed so that it does not hide the workspace bots above.
  const formatDetails = ({ bots: allowed, source, lastUsedAt }: VaultSecret | VaultLogin) => {
    const access =
      allowed === 'all'
        ? t('все боты')
        : allowed.length === 0
          ? t('Нет доступа')
          : t('ботов: {value0}', { value0: allowed.length });
    const use = lastUsedAt
      ? t(' · использован {value0}', { value0: formatDateTime(lastUsedAt) ?? '' })
      : t(' · ещё не использован');
    return t('{value0} · {value1}{value2}', {
      value0: source || 'Tolva Vault',
      value1: access,
      value2: use,
    });
  };

  // Shared by both kinds of record. The label is passed in because a secret is called by its name
  // and a login by its site, and target keeps the kind paired with the right record type for the
  // editor.
  const renderRecord = (
    kind: VaultKind,
    record: VaultSecret | VaultLogin,
    label: string,
    more: { icon: ReactNode; meta: string; badge: string; change: string; target: VaultTarget },
  ) => {
    // The kind is compared as well as the id, so a secret and a login with the same id cannot both
    // open the card. The idle check comes first because that state has no kind or id.
    const isDeleting =
      deletion.step !== 'idle' && deletion.kind === kind && deletion.id === record.id;
    const deleteLabel = kind === 'secret' ? t('Удалить ключ') : t('Удалить вход');
    return (
      <Row
        key={`${kind}:${record.id}`}
        as="li"
        className="vault-row-r13"
        data-vault-row-r13={`${kind}:${record.id}`}
        isMultiline
        mark={more.icon}
        title={<strong>{label}</strong>}
        note={more.meta}
        end={<Pill tone="muted">{more.badge}</Pill>}
        actions={
          <>
            <Button size="sm" onClick={() => onReplace(more.target)}>
              {more.change}
            </Button>
            {isDeletableVaultItem(kind, record) && !isDeleting && (
              <Button
                size="sm"
                variant="ghost"
                aria-label={`${deleteLabel} · ${label}`}
                data-vault-delete-r13={`${kind}:${record.id}`}
                onClick={() => dispatch({ type: 'tap', kind, id: record.id })}
              >
                <Trash2 size={15} aria-hidden />
                {deleteLabel}
              </Button>
            )}
          </>
        }
      >
        {isDeleting && (
          <VaultDeleteConfirm
            kind={kind}
            record={record}
            label={label}
            bots={bots}
            state={deletion}
            dispatch={dispatch}
            onConfirm={onDelete}
          />
        )}
      </Row>
    );
  };

  // Tests the filtered result, so a search without hits also ends here. The sentence about an
  // empty vault is added only when the unfiltered listing has no records either.
  if (secrets.length + logins.length === 0) {
    return (
      <EmptyState
        compact
        icon={<KeyRound />}
        title={t('Ничего нет')}
        description={
          <>
            {listing.secrets.length + listing.logins.length === 0 && (
              <>
                <span>{t('В сейфе пока пусто.')}</span>{' '}
              </>
            )}
            <span>{t('Добавьте секрет через защищённую форму или измените поиск.')}</span>
          </>
        }
      />
    );
  }
  // The badges are fixed texts, so a row shows neither the hidden value nor its length. The kind
  // is part of each row key because both groups are children of one component and their ids may
  // coincide.
  return (
    <ul className="rows rows--plain vault-list-r13">
      {secrets.map((record) =>
        renderRecord('secret', record, record.name, {
          icon: <KeyRound aria-hidden />,
          meta: formatDetails(record),
          badge: '••••••••',
          change: t('Заменить'),
          target: { kind: 'secret', record },
        }),
      )}
      {logins.map((record) =>
        renderRecord('login', record, record.site, {
          icon: <UserRound aria-hidden />,
          meta: formatDetails(record) + (record.exactHost ? t(' · точный хост') : ''),
          badge: t('Вход скрыт'),
          change: t('Изменить'),
          target: { kind: 'login', record },
        }),
      )}
    </ul>
  );
}
