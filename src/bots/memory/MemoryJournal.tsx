/*
 * Lists the changes made to a bot's memory and lets the user revert one after a confirmation. The
 * hook useMemoryJournal provides the entries and does the reverting, while this component tracks
 * which row is asking. A confirmed revert runs through the hook, and the question closes once its
 * promise resolves.
 */
import { History, Undo2 } from 'lucide-react';
import { useState } from 'react';
import type { MemoryJournalEntry } from '../../engine/endpoints/memory';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Panel } from '../../shell/kit/Panel';
import { Pill } from '../../shell/kit/Pill';
import { Row, RowTime } from '../../shell/kit/Row';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { InlineConfirm } from './InlineConfirm';
import { StatusLine } from './StatusLine';
import { useMemoryJournal } from './useMemoryJournal';

export function MemoryJournal({ botId }: { botId: string }) {
  const { t } = useI18n();
  const { entries, status, isReverting, revert } = useMemoryJournal(botId);
  // One id for the whole list instead of a flag in each row, so opening a question in one row
  // closes that of another.
  const [confirmingId, setConfirmingId] = useState<string | null>(null);
  const container = useFocusAfterBusy(isReverting);
  // The loading text gives way as soon as there is a status, even without entries, so that a
  // message is not shown beside it.
  return (
    <div ref={container} className="mem590-journal" data-mem590-journal="" tabIndex={-1}>
      <StatusLine status={status} />
      <Panel
        loading={!entries && !status && t('Читаем журнал памяти')}
        empty={
          entries?.length === 0 && (
            <EmptyState compact icon={<History />} title={t('Память пока не менялась.')} />
          )
        }
      >
        {entries && (
          <ul className="rows">
            {entries.map((entry) => (
              <JournalRow
                key={entry.id}
                entry={entry}
                isConfirming={confirmingId === entry.id}
                isReverting={isReverting}
                onConfirmingChange={(isConfirming) =>
                  setConfirmingId(isConfirming ? entry.id : null)
                }
                onRevert={() => revert(entry).then(() => setConfirmingId(null))}
              />
            ))}
          </ul>
        )}
      </Panel>
    </div>
  );
}

/**
 * Turns a missing result into an empty string, because the time is also inserted into the
 * question's text.
 */
const formatEntryTime = (at: number) => formatDateTime(at) ?? '';

interface JournalRowProps {
  entry: MemoryJournalEntry;
  isConfirming: boolean;
  /**
   * True while any entry is being reverted. It disables the revert buttons of all rows, not just
   * the one concerned.
   */
  isReverting: boolean;
  /**
   * Called with true to open the question in this row and with false to close it.
   */
  onConfirmingChange: (isAsked: boolean) => void;
  onRevert: () => void;
}

/**
 * Draws one entry with its diff. An entry that cannot be reverted shows the reason, if there is
 * one, in place of the button. The data attribute of the confirm button is spread in from its own
 * object, since TypeScript would reject the unknown key if it were written directly in the
 * literal.
 */
function JournalRow({
  entry,
  isConfirming,
  isReverting,
  onConfirmingChange,
  onRevert,
}: JournalRowProps) {
  const { t } = useI18n();
  const { id, at, path, actor, threadTitle, canRevert, why } = entry;
  return (
    <Row
      as="li"
      title={<strong>{path}</strong>}
      aside={<Pill tone="muted">{actor === 'user' ? t('вы') : t('бот')}</Pill>}
      note={<RowTime at={at} format={formatEntryTime} />}
      facts={threadTitle}
      actions={
        canRevert && (
          <Button
            size="sm"
            variant="ghost"
            disabled={isReverting}
            data-mem590-revert={id}
            onClick={() => onConfirmingChange(true)}
          >
            <Undo2 size={15} aria-hidden="true" />
            {t('Вернуть как было')}
          </Button>
        )
      }
      data-mem590-journal-row={id}
    >
      <Changes entry={entry} />
      {!canRevert && why && <small className="mem590-quiet">{why}</small>}
      {isConfirming && (
        <InlineConfirm
          label={t('Вернуть заметку?')}
          question={t('Вернуть {value0} к состоянию до изменения от {value1}?', {
            value0: path,
            value1: formatEntryTime(at),
          })}
          note={t('Текущая версия останется в журнале — ничего не удаляется.')}
          cancelLabel={t('Не возвращать')}
          confirmButton={{
            children: t('Да, вернуть'),
            onClick: onRevert,
            ...{ 'data-mem590-revert-confirm-btn': '' },
          }}
          isRunning={isReverting}
          onCancel={() => onConfirmingChange(false)}
          data-mem590-revert-confirm=""
        />
      )}
    </Row>
  );
}

/**
 * Looked up by the first character of a diff line. Other lines, including empty ones, find nothing
 * here and get no class.
 */
const lineClasses: Record<string, string> = { '+': 'is-add', '-': 'is-del' };

/** Shows the number of changed lines. It expands to the diff. */
function Changes({ entry: { added, removed, diff } }: { entry: MemoryJournalEntry }) {
  const { t } = useI18n();
  // Three added lines and one removed line give "+3 −1".
  const size = `+${added} −${removed}`;
  // Without a diff there is nothing to expand, so only the numbers are shown.
  if (!diff) return <small className="mem590-quiet">{size}</small>;
  return (
    <details className="mem590-diff">
      <summary>
        <span>{t('Что изменилось')}</span> {size}
      </summary>
      <pre>
        {diff.split('\n').map((line, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a diff never change
          <span key={index} className={lineClasses[line.charAt(0)]}>
            {`${line}\n`}
          </span>
        ))}
      </pre>
    </details>
  );
}
