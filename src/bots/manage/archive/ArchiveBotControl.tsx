/*
 * Lets a user archive one bot in two steps: a row opens an inline confirmation, and confirming
 * calls the engine. The default bot gets a locked block with a note instead of the row. Whether a
 * request is running is read from the engine store, while the open confirmation and the last error
 * live in the mounted control. A success closes the confirmation before the parent hears of it
 * through onArchived.
 */
import { Archive } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { Row } from '../../../shell/kit/Row';
import { Spinner } from '../../../shell/kit/Spinner';
import { useAction } from '../../../shell/kit/useAction';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { ChiefOfStaffLockNote } from '../chief/ChiefOfStaffLockNote';
import { archiveErrorText, archiveRefusal } from './archiveTexts';
import './archive.css';

interface ArchiveBotControlProps {
  bot: Bot;
  onArchived?: () => void;
}

interface ConfirmationProps {
  name: string;
  isBusy: boolean;
  error: string | null;
  onCancel: () => void;
  onConfirm: () => void;
}

function ArchiveConfirmation({ name, isBusy, error, onCancel, onConfirm }: ConfirmationProps) {
  const { t } = useI18n();
  const confirmButton = useRef<HTMLButtonElement>(null);
  // Runs once on mount. The pressed row has just been replaced, so without this the keyboard focus
  // would be lost with it.
  useEffect(() => confirmButton.current?.focus(), []);
  return (
    <fieldset
      className="archive676-confirm"
      data-archive676-confirm=""
      aria-label={t('Подтверждение архивации')}
    >
      <p>
        {t('Перенести «{value0}» в архив? Удаления нет — вернуть можно из «Архив ботов».', {
          value0: name,
        })}
      </p>
      <div className="archive676-confirm__actions">
        <Button variant="ghost" data-archive676-cancel="" disabled={isBusy} onClick={onCancel}>
          {t('Отмена')}
        </Button>
        <Button ref={confirmButton} data-archive676-ok="" disabled={isBusy} onClick={onConfirm}>
          {isBusy && <Spinner />}
          {t('В архив')}
        </Button>
      </div>
      {error && <FormError data-archive676-error="">{error}</FormError>}
    </fieldset>
  );
}

function ArchiveButton({ bot, onArchived }: ArchiveBotControlProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Compared with this bot's id, so a request for 'ada' doesn't disable the control of 'mira'.
  const isBusy = useStore(engine, (state) => state.archiveBusy676 === bot.id);
  const { run, error, setError } = useAction((failure) => archiveErrorText(failure, bot));
  const [isConfirming, setConfirming] = useState(false);
  const control = useRef<HTMLDivElement>(null);
  // Null means the bot may be archived. A text disables the row and takes the place of its usual
  // note.
  const refusal = archiveRefusal(bot);

  function cancel(): void {
    // The error is held here and not in the confirmation, so it would show again at the next
    // opening if it stayed.
    setError(null);
    setConfirming(false);
    // Waits until the archive button has replaced the confirmation.
    setTimeout(() => control.current?.querySelector('button')?.focus());
  }

  async function archive(): Promise<void> {
    // A falsy result means the action failed. The confirmation then stays open with the error, so
    // the user can retry at once.
    if (!(await run('archive', () => engine.archiveBot676(bot.id)))) return;
    setConfirming(false);
    onArchived?.();
  }

  return (
    <div ref={control} className="archive676-ctl" data-archive676-ctl="">
      {isConfirming ? (
        <ArchiveConfirmation
          name={bot.name}
          isBusy={isBusy}
          error={error}
          onCancel={cancel}
          onConfirm={archive}
        />
      ) : (
        <Row
          isMultiline
          data-archive676-archive=""
          press={{
            disabled: isBusy || refusal !== null,
            onClick: () => setConfirming(true),
          }}
          mark={<Archive aria-hidden="true" />}
          title={t('Архивировать бота')}
          note={
            refusal ??
            t('Уйдёт из списка ботов, история и память сохранятся · Вернуть можно в любой момент')
          }
        />
      )}
    </div>
  );
}

/**
 * Only the default bot is handled here. Other bots that can't be archived still get the row,
 * disabled and with the refusal as its note. The key mounts a fresh control for each bot id;
 * otherwise a confirmation opened for one bot would stay open and name the next one.
 */
export function ArchiveBotControl({ bot, onArchived }: ArchiveBotControlProps) {
  if (!bot.isDefault) return <ArchiveButton key={bot.id} bot={bot} onArchived={onArchived} />;
  return (
    <div
      className="archive676-ctl archive676-ctl--locked"
      data-archive676-locked=""
      data-archive676-refusal={archiveRefusal(bot)}
    >
      <ChiefOfStaffLockNote />
    </div>
  );
}
