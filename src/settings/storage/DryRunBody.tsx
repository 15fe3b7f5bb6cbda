/*
 * Draws the content of a cleanup preview: its key figures, the largest items, what is kept, what
 * is excluded and the risks. The request tells which action and which pins the user chose, and the
 * preview tells what the server found for them. The one interaction is the pin button, which
 * passes the item id up through `onPin`. Nothing is stored here, so a changed pin shows when new
 * props arrive.
 */
import { Pin } from 'lucide-react';
import { formatBytes, formatDateTime } from '../../engine/storageFormat';
import type { CleanupItem, CleanupPreview } from '../../engine/storageRecords';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import type { CleanupRequest } from './cleanupActions';
import { QuarantineFacts } from './QuarantineFacts';
import { ValueOrNoData } from './ValueOrNoData';

interface DryRunBodyProps {
  /**
   * Supplies the action, which selects texts, and `selection.pinnedIds`, the pins that the user
   * has set for this cleanup.
   */
  request: CleanupRequest;
  preview: CleanupPreview;
  isBusy: boolean;
  onPin: (id: string) => void;
}

interface LargestItemProps {
  item: CleanupItem;
  /**
   * True if the user pinned the item in this request. `item.pinned` is what the preview reports,
   * and the two can differ.
   */
  isChosen: boolean;
  isBusy: boolean;
  onPin: (id: string) => void;
}

/**
 * One of the largest items, with its size, a mark if it stays in place, and a button to pin or
 * unpin it.
 */
function LargestItem({ item, isChosen, isBusy, onPin }: LargestItemProps) {
  const { t } = useI18n();
  const { id, label, bytes, reason } = item;
  // Either source counts as pinned. If the user pins item 'a' and the new preview does not repeat
  // the pin, `isChosen` still turns the button into "unpin". An item that is pinned in the preview
  // but not by the user shows the same mark with a disabled button.
  const isPinned = item.pinned || isChosen;
  return (
    <Row
      as="li"
      isMultiline
      title={<strong>{label}</strong>}
      aside={
        isPinned ? (
          <Pill>{t('Закреплено')}</Pill>
        ) : (
          item.protected && <Pill tone="muted">{t('Защищено или исключено')}</Pill>
        )
      }
      note={
        <>
          <ValueOrNoData>{bytes !== null && formatBytes(bytes)}</ValueOrNoData>
          {reason && ` · ${reason}`}
        </>
      }
      actions={
        <IconButton
          label={t(isPinned ? 'Открепить {value0}' : 'Закрепить {value0}', { value0: label })}
          aria-pressed={isPinned}
          // Items that the engine protects or has pinned itself cannot be unpinned here.
          disabled={isBusy || item.protected || (item.pinned && !isChosen)}
          onClick={() => onPin(id)}
        >
          <Pin aria-hidden="true" />
        </IconButton>
      }
    />
  );
}

/**
 * Actions whose size is not a saving. Quarantine, logs and purge have no entry and fall back to
 * the text on expected savings in `Facts`.
 */
const sizeTexts: Partial<Record<CleanupRequest['action'], string>> = {
  archive: 'Объём архивной копии: {value0}',
  restore: 'Объём: {value0}',
};

/**
 * Shows the number of items, their size and how long the preview holds, with an extra note for an
 * archive, since the original stays.
 */
function Facts({ request, preview }: Pick<DryRunBodyProps, 'request' | 'preview'>) {
  const { t } = useI18n();
  const size = sizeTexts[request.action] ?? 'Ожидаемая экономия: {value0}';
  // If there is no date text, the pill says that the server gave no expiry, instead of showing an
  // empty date.
  const until = formatDateTime(preview.expiresAt);
  return (
    <>
      <p className="storage472-pills">
        <Pill>{t('Объектов: {value0}', { value0: preview.count })}</Pill>
        <Pill>{t(size, { value0: formatBytes(preview.bytes) })}</Pill>
        <Pill>
          {until
            ? t('Действует до {value0}', { value0: until })
            : t('Срок предпросмотра не сообщён')}
        </Pill>
      </p>
      {request.action === 'archive' && (
        <p>{t('Это не обещание освободить место: оригинал сохраняется.')}</p>
      )}
      <p>{t('Прямо перед этим сервер проверит всё ещё раз.')}</p>
    </>
  );
}

/**
 * The paragraph on separate copies applies to a restore alone, and the other risks hold for each
 * action.
 */
function Risks({ isRestore }: { isRestore: boolean }) {
  const { t } = useI18n();
  return (
    <>
      <h3>{t('Риски')}</h3>
      <p>
        {t(
          'Перед применением сервер заново проверяет stat, ACL, закрепления, связи, хеш и срок. Если что-то изменилось, нужен новый предпросмотр.',
        )}
      </p>
      {isRestore && (
        <p>
          {t(
            'Восстановление никогда не перезаписывает существующие файлы: создаётся отдельная копия.',
          )}
        </p>
      )}
      <QuarantineFacts />
    </>
  );
}

/** Shows what a cleanup would change, what it would keep, and its risks. */
export function DryRunBody({ request, preview, isBusy, onPin }: DryRunBodyProps) {
  const { t } = useI18n();
  // Matched against the ids in `largest` to tell the user's own pins from those of the preview.
  const { pinnedIds } = request.selection;
  // `retained` holds plain texts, which double as React keys and so should not repeat. For
  // `excluded` items a reason is preferred to the size: with a null reason and 2048 bytes the
  // formatted size shows, and with both null the "no data" mark.
  const { largest, retained, excluded } = preview;
  return (
    <>
      <Facts request={request} preview={preview} />
      <h3>{t('Топ-5 самых больших')}</h3>
      {largest.length > 0 ? (
        <ul className="rows">
          {largest.map((item) => (
            <LargestItem
              key={item.id}
              item={item}
              isChosen={pinnedIds.includes(item.id)}
              isBusy={isBusy}
              onPin={onPin}
            />
          ))}
        </ul>
      ) : (
        <p>
          {t('Нет больших объектов')}. {t('Сервер не вернул объектов для списка самых больших.')}
        </p>
      )}
      <small>
        {t('Закреплённое останется на месте. Что Tolva защищает сам, открепить нельзя.')}
      </small>
      <h3>{t('Сохраняется')}</h3>
      <ul>
        <li>{t('MEMORY.md и чаты')}</li>
        <li>{t('Индекс архива .md, включая записи об удалении')}</li>
        <li>{t('Закреплённые объекты')}</li>
        <li>{t('Открытые задачи Tolva Board и связанные объекты')}</li>
      </ul>
      {retained.length > 0 && (
        <>
          <p>{t('Дополнительно сохраняет сервер')}</p>
          <ul>
            {retained.map((text) => (
              <li key={text}>{text}</li>
            ))}
          </ul>
        </>
      )}
      <h3>{t('Защищено или исключено')}</h3>
      {excluded.length > 0 ? (
        <ul>
          {excluded.map(({ id, label, bytes, reason }) => (
            <li key={id}>
              {label} ·{' '}
              <ValueOrNoData>{reason ?? (bytes !== null && formatBytes(bytes))}</ValueOrNoData>
            </li>
          ))}
        </ul>
      ) : (
        <p>{t('Нет исключённых объектов')}</p>
      )}
      <Risks isRestore={request.action === 'restore'} />
    </>
  );
}
