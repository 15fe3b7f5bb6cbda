/*
 * Shows the archived bots with buttons to restore them or delete them forever. The settings
 * variant is permanently open and explains an empty archive; the other variants collapse behind a
 * toggle and vanish when the archive is empty. The toggle state sits in one stored value outside
 * the components, so mounted lists open and close together. Restoring calls the engine straight
 * from the row, whereas deletion first opens a dialog that makes the request itself.
 */
import { Archive, ChevronRight, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { storedValue } from '../../../engine/storedValue';
import { useI18n } from '../../../i18n/I18nProvider';
import { canDeleteForever } from '../../../shell/engineState/threads/archiveRules';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { Row } from '../../../shell/kit/Row';
import { Spinner } from '../../../shell/kit/Spinner';
import { useAction } from '../../../shell/kit/useAction';
import { useListFocus } from '../../../shell/kit/useListFocus';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { BotAvatar } from '../../avatar/BotAvatar';
import { DeleteBotForeverDialog } from './DeleteBotForeverDialog';
import './archive.css';

interface ArchivedBotsListProps {
  variant?: 'settings' | 'classic' | 'home' | 'sidebar';
}

/** Whether the archive is expanded. All bot lists share this setting. */
const archiveExpanded = storedValue({
  key: 'tolva-676-bot-archive-open',
  initial: false,
  // Any stored text other than '1' reads as collapsed. Keep this in step with write: true is saved
  // as '1' and must come back as true.
  read: (text) => text === '1',
  write: (isOpen) => (isOpen ? '1' : '0'),
});

interface DeleteButtonProps {
  bot: Bot;
  isCompact: boolean;
  disabled: boolean;
  onClick: () => void;
}

/**
 * The compact form shows just an icon, so the label with the bot's name is what tells these
 * buttons apart for screen readers and in the tooltip.
 */
function DeleteBotForeverButton({ bot, isCompact, disabled, onClick }: DeleteButtonProps) {
  const { t } = useI18n();
  const label = t('Удалить навсегда {value0}', { value0: bot.name });
  return (
    <Button
      variant="danger"
      size={isCompact ? 'icon' : 'sm'}
      className={isCompact ? 'delete677__open is-compact' : 'delete677__open'}
      data-delete677-open={bot.id}
      aria-label={label}
      title={label}
      disabled={disabled}
      onClick={onClick}
    >
      <Trash2 aria-hidden="true" />
      {!isCompact && t('Удалить навсегда')}
    </Button>
  );
}

function ArchivedBots({ bots, isCompact }: { bots: Bot[]; isCompact: boolean }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Holds the id of the bot being worked on, or null. Any id disables the buttons of all rows, but
  // the spinner appears only in the matching one: with 'ada' busy, Chief can't be restored either.
  const busyId = useStore(engine, (state) => state.archiveBusy676);
  const { run, error } = useAction();
  // Keeps the bot itself and not its id, so the open dialog doesn't depend on finding it in the
  // list again. The dialog still goes away with this component, for example when the list is
  // collapsed.
  const [botToDelete, setBotToDelete] = useState<Bot | null>(null);
  // The list has a tabIndex of -1, which lets code focus it without adding a stop for the Tab key.
  const list = useListFocus<HTMLUListElement>(busyId !== null);
  return (
    <>
      <ul ref={list} data-archive676-list="" tabIndex={-1}>
        {bots.map((bot) => (
          <Row
            key={bot.id}
            as="li"
            data-archive676-row={bot.id}
            mark={<BotAvatar bot={bot} size={28} />}
            title={<span title={bot.name}>{bot.name}</span>}
            actions={
              <>
                <Button
                  size="sm"
                  data-archive676-restore={bot.id}
                  aria-label={t('Восстановить {value0}', { value0: bot.name })}
                  disabled={busyId !== null}
                  onClick={() => run(bot.id, () => engine.restoreBot676(bot.id))}
                >
                  {busyId === bot.id && <Spinner />}
                  {t('Восстановить')}
                </Button>
                {canDeleteForever(bot) && (
                  <DeleteBotForeverButton
                    bot={bot}
                    isCompact={isCompact}
                    disabled={busyId !== null}
                    onClick={() => setBotToDelete(bot)}
                  />
                )}
              </>
            }
          />
        ))}
      </ul>
      {error && <FormError>{error}</FormError>}
      {botToDelete && (
        <DeleteBotForeverDialog bot={botToDelete} onClose={() => setBotToDelete(null)} />
      )}
    </>
  );
}

export function ArchivedBotsList({ variant = 'settings' }: ArchivedBotsListProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bots = useStore(engine, (state) => state.archivedBots);
  const isExpanded = useStore(archiveExpanded, (isOpen) => isOpen);
  const isSettings = variant === 'settings';
  // The settings variant ignores the stored flag, so collapsing the sidebar list doesn't affect
  // it.
  const isOpen = isSettings || isExpanded;
  // Must stay below the hooks: React needs the same hooks on each render, also when the archive
  // goes from empty to filled.
  if (bots.length === 0 && !isSettings) return null;
  const label = t('Архив ботов ({value0})', { value0: bots.length });
  return (
    <section
      className={`archive676 archive676--${variant}`}
      data-archive676={variant}
      aria-label={label}
    >
      {isSettings && bots.length > 0 && (
        <h3 className="archive676__title">
          {t('Боты в архиве')} <span>{bots.length}</span>
        </h3>
      )}
      {!isSettings && (
        <Row
          isCompact
          data-archive676-toggle=""
          press={{
            'aria-expanded': isOpen,
            // The toggle exists only outside the settings, where isOpen equals the stored flag, so
            // this inverts the flag for the other collapsible lists as well.
            onClick: () => archiveExpanded.set(!isOpen),
          }}
          mark={<Archive aria-hidden="true" />}
          title={label}
          end={<ChevronRight className="archive676__chevron" aria-hidden="true" />}
        />
      )}
      {bots.length === 0 && (
        <p className="archive676__note" data-archive676-empty="">
          {t('Архив пуст. Архивированные боты появятся здесь, вернуть их можно одним нажатием.')}
        </p>
      )}
      {isOpen && bots.length > 0 && <ArchivedBots bots={bots} isCompact={!isSettings} />}
      {isSettings && bots.length > 0 && (
        <p className="archive676__note">
          {t('История, память и рутины ботов из архива сохраняются.')}
        </p>
      )}
    </section>
  );
}
