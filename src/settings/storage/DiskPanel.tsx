/*
 * Draws the panel for disk usage and a card for each cleanup action. The usage is loaded by the
 * parent and passes through loading, error, empty and filled states here. The cards do not depend
 * on it: a press just reports the action to the parent through `onOpen`, and nothing is cleaned up
 * in this panel.
 */
import {
  Archive,
  ArchiveRestore,
  FileStack,
  type LucideIcon,
  ShieldAlert,
  Trash2,
} from 'lucide-react';
import type { StorageUsage } from '../../engine/storageRecords';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Skeleton } from '../../shell/kit/Skeleton';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { CLEANUP_ACTION_LABELS, type CleanupAction } from './cleanupActions';
import { PanelHead } from './PanelHead';
import { QuarantineFacts } from './QuarantineFacts';
import { UsageByCategory } from './UsageByCategory';
import type { useLoad } from './useLoad';

/**
 * The cards appear in this order. The descriptions are keys for `t`, which comes from a hook, so
 * they are translated during rendering and not in this constant.
 */
const actions: { action: CleanupAction; Icon: LucideIcon; description: string }[] = [
  {
    action: 'archive',
    Icon: Archive,
    description:
      'Сделать архивную копию и список к ней. Места станет меньше: копия его тоже занимает.',
  },
  {
    action: 'quarantine',
    Icon: ShieldAlert,
    description: 'Убрать большие файлы ботов в карантин (.trash), откуда их можно вернуть.',
  },
  {
    action: 'logs',
    Icon: FileStack,
    description: 'Убрать логи и кэш в карантин (.trash). Ваши данные никогда не удаляются сами.',
  },
  {
    action: 'restore',
    Icon: ArchiveRestore,
    description:
      'Сначала вы увидите, что вернётся. Существующие файлы останутся: рядом появится копия.',
  },
  {
    action: 'purge',
    Icon: Trash2,
    description:
      'Удаление навсегда закрыто: нужно подтверждение с Passkey. Пока можно только посмотреть, что удалилось бы.',
  },
];

/**
 * `description` arrives translated, while the label is looked up and translated in the card.
 */
interface StorageActionCardProps {
  action: CleanupAction;
  Icon: LucideIcon;
  description: string;
  /**
   * Receives the action of the pressed card, so one handler serves all cards.
   */
  onOpen: (action: CleanupAction) => void;
  disabled: boolean;
}

/**
 * One card. The translated label is used twice, as the heading and as the text of the button.
 */
function StorageActionCard({
  action,
  Icon,
  description,
  onOpen,
  disabled,
}: StorageActionCardProps) {
  const { t } = useI18n();
  // Permanent deletion differs here in colour alone. Its button opens like the others, because a
  // preview of it is allowed, and `DryRunDialog` keeps the confirmation disabled.
  const isDanger = action === 'purge';
  const label = t(CLEANUP_ACTION_LABELS[action]);
  return (
    <li className={isDanger ? 'storage472-action storage472-action--danger' : 'storage472-action'}>
      <Icon aria-hidden="true" />
      <h4>{label}</h4>
      <p>{description}</p>
      <Button
        size="sm"
        variant={isDanger ? 'danger' : 'secondary'}
        disabled={disabled}
        onClick={() => onOpen(action)}
      >
        {label}
      </Button>
    </li>
  );
}

/**
 * Both the load result and the busy flag are owned by the parent, so this panel holds no state of
 * its own.
 */
interface DiskPanelProps {
  /**
   * Result of the parent's load. `reload` serves the refresh button and the retry.
   */
  usage: ReturnType<typeof useLoad<StorageUsage>>;
  /**
   * Disables the buttons of all cards together, whichever action is the cause. The refresh button
   * follows `isLoading` instead.
   */
  isBusy: boolean;
  onOpen: (action: CleanupAction) => void;
}

/** Shows the disk usage, and the actions that free disk space. */
export function DiskPanel({ usage, isBusy, onOpen }: DiskPanelProps) {
  const { t } = useI18n();
  // No value and no error means the first load is still open, which gives the skeleton. A value
  // with an empty `categories` list gives the empty state, and a list with entries goes to
  // `UsageByCategory`. An error is drawn in addition to these, so a value that is still present
  // stays on the page.
  const { value, error, isLoading, reload } = usage;
  return (
    <section className="settings-card" aria-labelledby="storage472-disk-title">
      <PanelHead
        id="storage472-disk-title"
        title={t('Диск и очистка')}
        description={t(
          'Архив, карантин и необратимые действия разделены. Перед каждым изменением показывается dry-run.',
        )}
        explanation={t(
          'Карантин — это корзина: файлы из неё можно вернуть. Dry-run только показывает, что изменится.',
        )}
        refreshLabel={t('Обновить данные о диске')}
        isLoading={isLoading}
        onRefresh={reload}
      />
      {error && (
        <UnavailableState
          title={t('Данные о диске недоступны')}
          description={`${error} ${t('Сервер не передал данные. Локальные значения не подставлены.')}`}
          busy={isLoading}
          onRetry={reload}
        />
      )}
      {!value && !error && <Skeleton label={t('Загружаем данные о диске')} />}
      {value?.categories.length === 0 && (
        <EmptyState
          compact
          title={t('Категории не получены')}
          description={t('Сервер не сообщил, чем занят диск.')}
        />
      )}
      {value && value.categories.length > 0 && <UsageByCategory usage={value} />}
      <QuarantineFacts />
      <small>
        {t(
          'Истечение срока ничего не удаляет. Закреплённое, объекты моложе 7 дней и связи с открытыми задачами защищены при предпросмотре и применении.',
        )}
      </small>
      <ul className="storage472-actions">
        {actions.map(({ action, Icon, description }) => (
          <StorageActionCard
            key={action}
            action={action}
            Icon={Icon}
            description={t(description)}
            disabled={isBusy}
            onOpen={onOpen}
          />
        ))}
      </ul>
    </section>
  );
}
