/*
 * Shows the shared memory entries as rows with a form under them. One `useTeamMemory` result
 * serves both parts, so the rows and the form see the same entries, status and running request.
 * Editing passes through the `teamDraft` store: a row puts its entry there and moves the focus to
 * the name field. Accepting and removing go straight to the server with the entry from the row,
 * whose revision tells the server which state the user saw.
 */
import { Check, Pencil, Trash2, Users } from 'lucide-react';
import { useRef, useState } from 'react';
import type { TeamMemoryEntry } from '../../engine/endpoints/teamMemory';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { IconButton } from '../../shell/kit/IconButton';
import { Panel } from '../../shell/kit/Panel';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { InlineConfirm } from './InlineConfirm';
import { TEAM_MEMORY_KIND_LABELS, TeamMemoryForm } from './TeamMemoryForm';
import { teamDraft, useTeamMemory } from './useTeamMemory';

/** The memory that all bots share: people, places, decisions and terms. */
export function TeamMemoryList() {
  const { t } = useI18n();
  const team = useTeamMemory();
  const { entries, running } = team;
  // Holds one id for the whole list, so asking about a second row closes the question in the
  // first. It is cleared when a removal ends, even a failed one, because `remove` then resolves to
  // false.
  const [confirmingId, setConfirmingId] = useState<string | null>(null);
  const container = useFocusAfterBusy(running !== null);
  const nameField = useRef<HTMLInputElement>(null);

  // Puts the entry into the form draft. Choosing a different entry replaces whatever was typed,
  // while choosing the one already being edited replaces only `editing`.
  const edit = (editing: TeamMemoryEntry) => {
    const { id, kind, name, detail } = editing;
    // After a conflict, the user edits the same entry again. The typed text stays, and only the
    // entry's revision is updated.
    const isSame = teamDraft.get().editing?.id === id;
    // For example, the form was opened at revision 3 and the list now holds revision 4. Pressing
    // edit again sets only `editing`, so the next save sends the typed text with
    // `expectedRevision` 4.
    teamDraft.set(isSame ? { editing } : { kind, name, detail, editing });
    nameField.current?.focus();
  };
  // The loading text needs both checks: a failed first load leaves `entries` null but sets a
  // status, and without the second check the panel would go on loading. The empty state waits for
  // a real list, since null entries do not have length 0.
  return (
    <div ref={container} className="mem590-team" data-mem590-team="" tabIndex={-1}>
      <Panel
        loading={!entries && !team.status && t('Читаем общую память')}
        empty={
          entries?.length === 0 && (
            <EmptyState compact icon={<Users />} title={t('Общая память пуста.')} />
          )
        }
      >
        {entries && (
          <ul className="rows">
            {entries.map((entry) => (
              <EntryRow
                key={entry.id}
                entry={entry}
                isBusy={running !== null}
                isConfirming={confirmingId === entry.id}
                onEdit={() => edit(entry)}
                onAccept={() => team.accept(entry)}
                onConfirmingChange={(isConfirming) =>
                  setConfirmingId(isConfirming ? entry.id : null)
                }
                onRemove={() => team.remove(entry).then(() => setConfirmingId(null))}
              />
            ))}
          </ul>
        )}
      </Panel>
      <TeamMemoryForm team={team} nameField={nameField} />
    </div>
  );
}

/**
 * The row keeps no state of its own. The list decides whether the question is open, which is how
 * it can limit it to one row.
 */
interface EntryRowProps {
  entry: TeamMemoryEntry;
  /**
   * True in every row while any request runs, not only in the row that started it.
   */
  isBusy: boolean;
  isConfirming: boolean;
  onEdit: () => void;
  onAccept: () => void;
  /**
   * True opens the question under the row, false closes it.
   */
  onConfirmingChange: (isAsked: boolean) => void;
  onRemove: () => void;
}

/**
 * The bin button only asks for confirmation; the entry is removed by the confirm button of
 * `InlineConfirm`. Both carry the same label.
 */
function EntryRow({
  entry,
  isBusy,
  isConfirming,
  onEdit,
  onAccept,
  onConfirmingChange,
  onRemove,
}: EntryRowProps) {
  const { t } = useI18n();
  const { id, kind, name, detail, status } = entry;
  // Only a proposed entry gets the warning pill and the accept button. Editing and removing are
  // offered for any status.
  const isProposed = status === 'proposed';
  return (
    <Row
      as="li"
      isMultiline
      title={
        <>
          <Pill tone="muted">{t(TEAM_MEMORY_KIND_LABELS[kind])}</Pill> <strong>{name}</strong>
        </>
      }
      aside={isProposed && <Pill tone="warning">{t('предложено')}</Pill>}
      note={detail}
      actions={
        <>
          <Button
            size="sm"
            variant="ghost"
            disabled={isBusy}
            data-mem590-team-edit={id}
            onClick={onEdit}
          >
            <Pencil size={15} aria-hidden="true" />
            {t('Изменить')}
          </Button>
          {isProposed && (
            <Button size="sm" disabled={isBusy} onClick={onAccept}>
              <Check size={15} aria-hidden="true" />
              {t('Принять')}
            </Button>
          )}
          <IconButton
            label={t('Удалить')}
            disabled={isBusy}
            onClick={() => onConfirmingChange(true)}
          >
            <Trash2 aria-hidden="true" />
          </IconButton>
        </>
      }
      data-mem590-team-entry={id}
    >
      {isConfirming && (
        <InlineConfirm
          label={t('Удалить заметку?')}
          question={t('Удалить «{value0}» из общей памяти?', { value0: name })}
          cancelLabel={t('Отмена')}
          confirmButton={{ variant: 'danger', children: t('Удалить'), onClick: onRemove }}
          isRunning={isBusy}
          onCancel={() => onConfirmingChange(false)}
        />
      )}
    </Row>
  );
}
