/*
 * Lays out the management page and decides from the computer's managed and liveScreen flags which
 * parts appear. The network choice, the restore and the package button need a managed computer,
 * while the folder and the restart are offered for both kinds. The state of the network choice
 * comes from useNetworkExit and is passed down. The folder and the restore dialog are mounted only
 * once the user opens them.
 */
import { FolderOpen, History } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import type { ComputerRecord } from '../../shared/computerRecord';
import { NetworkExit } from './NetworkExit';
import { RestartButton } from './RestartButton';
import { RollbackModal } from './RollbackModal';
import { SharedFolder } from './SharedFolder';
import { useNetworkExit } from './useNetworkExit';
import '../../shared/computers.css';
import './ComputerPanel.css';

interface ComputerPanelProps {
  computer: ComputerRecord;
  onOpenScreen: () => void;
  onOpenPackage: () => void;
  /**
   * Opens the audit log. Only passed for computers without a live screen, because the view of the
   * live screen has its own link to the log.
   */
  onAudit?: () => void;
  /**
   * Read only for the first render. Changing it later neither opens nor closes the folder.
   */
  startWithFiles?: boolean;
}

/**
 * The page for managing a computer: its IP address for websites, the shared folder, restarting
 * and restoring.
 */
export function ComputerPanel({
  computer,
  onOpenScreen,
  onOpenPackage,
  onAudit,
  startWithFiles = false,
}: ComputerPanelProps) {
  const { t } = useI18n();
  const { computerId, managed, liveScreen } = computer;
  // Called for unmanaged computers too, because a hook must not be conditional. The tier it
  // returns is also used for the attribute on the outer element.
  const exit = useNetworkExit(computer);
  // Goes only from false to true here, so an opened folder stays open until the panel unmounts.
  const [isFolderOpen, setFolderOpen] = useState(startWithFiles);
  return (
    <div className="t21-where manage" data-seq66-tier={exit.tier ?? 'unknown'}>
      {managed && <NetworkExit exit={exit} />}
      <section className="t21-part">
        <h3>{t('Файлы (общая папка)')}</h3>
        <p className="t21-hint">
          {t('Папка ~/Tolva-Shared: бот кладёт сюда отчёты и счета, а ты добавляешь свои файлы.')}
        </p>
        {isFolderOpen ? (
          <SharedFolder computerId={computerId} />
        ) : (
          <div>
            <Button onClick={() => setFolderOpen(true)}>
              <FolderOpen aria-hidden="true" />
              {t('Открыть папку')}
            </Button>
          </div>
        )}
      </section>
      <section className="t21-part">
        <h3>{t('Если что-то пошло не так')}</h3>
        <RestartButton computer={computer} />
        {managed && <RestoreSnapshot computerId={computerId} />}
      </section>
      <div className="t21-actions">
        {liveScreen && <Button onClick={onOpenScreen}>{t('Смотреть экран')}</Button>}
        {!liveScreen && onAudit && <Button onClick={onAudit}>{t('Что делал бот')}</Button>}
        {managed && <Button onClick={onOpenPackage}>{t('Готовый набор')}</Button>}
      </div>
    </div>
  );
}

/**
 * Mounts the dialog anew for each opening. Its chosen copy, its error and its request ids
 * therefore do not outlive a closed dialog, and the snapshots are listed again.
 */
function RestoreSnapshot({ computerId }: { computerId: string }) {
  const { t } = useI18n();
  const [isOpen, setOpen] = useState(false);
  // The day label from the dialog, or null before the first restore. It is kept here because the
  // dialog is gone by the time the text is shown.
  const [restored, setRestored] = useState<string | null>(null);
  return (
    <div className="manage-remedy">
      <Button onClick={() => setOpen(true)}>
        <History aria-hidden="true" />
        {t('Вернуть как вчера')}
      </Button>
      <small role="status">
        {restored
          ? t('Возвращаем копию: {value0}. Текущее состояние сохранено в архив.', {
              value0: restored,
            })
          : t('Вернуть компьютер к копии за последние 7 дней. Ничего не удаляется.')}
      </small>
      {isOpen && (
        <RollbackModal
          computerId={computerId}
          onClose={() => setOpen(false)}
          onDone={(label) => {
            // The dialog does not close itself after a success, so this handler has to do it.
            setOpen(false);
            setRestored(label);
          }}
        />
      )}
    </div>
  );
}
