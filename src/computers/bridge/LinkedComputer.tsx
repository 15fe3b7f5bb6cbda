/*
 * Renders the settings of a computer that is already linked. The texts and switch positions come
 * from the status and the phase of the card, and changes go out through the callbacks of the card,
 * so nothing is updated locally. The one local state belongs to the unlink button, which asks for
 * confirmation in place before it calls the card.
 */
import { Coffee, Eye, MousePointerClick, Pause, Play } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Spinner } from '../../shell/kit/Spinner';
import { Switch } from '../../shell/kit/Switch';
import type { DesktopBridgeStatus } from './bridgeStatus';
import type { BridgeCard } from './useBridgeCard';

function UnlinkButton({ card, canUnlink }: { card: BridgeCard; canUnlink: boolean }) {
  const { t } = useI18n();
  // Null means that the question has not been opened yet. It differs from "closed" so that the
  // button does not grab the focus when the settings first appear, but gets it back after the user
  // cancels.
  const [confirmation, setConfirmation] = useState<'open' | 'closed' | null>(null);
  const isBusy = card.busy !== null;
  // Covers both null and "closed". The button is also disabled while another action of the card
  // runs.
  if (confirmation !== 'open') {
    return (
      <Button
        variant="danger"
        size="sm"
        autoFocus={confirmation === 'closed'}
        disabled={isBusy || !canUnlink}
        data-ub19f-unlink=""
        onClick={() => setConfirmation('open')}
      >
        {t('Отвязать')}
      </Button>
    );
  }
  // The focus starts on the cancel button, so pressing Enter straight away does not unlink the
  // computer. The question stays open while the unlinking runs, with both buttons disabled and a
  // spinner on the first. Nothing here closes it afterwards; it goes away when the parent stops
  // rendering this view.
  return (
    <fieldset className="ub19f-step" aria-label={t('Отвязать')} data-ub19f-unlink-confirm="">
      <p>
        {t(
          'Отвязать этот компьютер от Tolva Cloud? Боты не увидят его, пока вы не подключите его снова.',
        )}
      </p>
      <div className="settings-card__actions">
        <Button variant="danger" size="sm" disabled={isBusy} onClick={card.unlink}>
          {card.busy === 'unlink' && <Spinner />}
          {t('Отвязать')}
        </Button>
        <Button
          variant="ghost"
          size="sm"
          autoFocus
          disabled={isBusy}
          onClick={() => setConfirmation('closed')}
        >
          {t('Отмена')}
        </Button>
      </div>
    </fieldset>
  );
}

/**
 * The name ends up in a data attribute of the row and is not shown to the user.
 */
interface BridgeToggleProps {
  name: string;
  icon: ReactNode;
  title: string;
  hint: string;
  isOn: boolean;
  onChange: (isOn: boolean) => void;
}

/**
 * The title serves twice, as the text of the row and as the label of the switch, so the switch has
 * a name for screen readers.
 */
function BridgeToggle({ name, icon, title, hint, isOn, onChange }: BridgeToggleProps) {
  return (
    <SettingsRow
      className="ub19f-toggle"
      dataAttributes={{ 'data-ub19f-toggle': name }}
      icon={icon}
      label={title}
      sub={hint}
      trailing={<Switch label={title} checked={isOn} onChange={onChange} />}
    />
  );
}

/** The settings of a linked computer: what bots may do with it, pause and unlink. */
export function LinkedComputer({
  card,
  status,
}: {
  card: BridgeCard;
  /**
   * Passed separately because the status on the card may be absent, while this view reads its
   * fields without a check.
   */
  status: DesktopBridgeStatus;
}) {
  const { t } = useI18n();
  const isPaused = card.phase === 'paused';
  // Shows the action of the button: Play resumes a paused bridge.
  const PauseIcon = isPaused ? Play : Pause;
  // Any phase other than "connecting" gives the connected text. That includes "paused", but there
  // the pause text is shown instead of this one.
  const connection =
    card.phase === 'connecting'
      ? t('Подключаемся к Tolva Cloud…')
      : t('Подключён к Tolva Cloud · Tolva.app');
  // The three switches stay usable during a pause. Unlinking needs a device id, so the button is
  // disabled while deviceId is null. The note about the key store warns that the link lasts until
  // the app restarts.
  return (
    <>
      <div className="ub19f-computer">
        <div>
          <strong>{status.label ?? t('Этот компьютер')}</strong>
          <p>{isPaused ? t('На паузе — боты не видят экран и ничего не нажимают') : connection}</p>
        </div>
        <Button
          variant={isPaused ? 'primary' : 'secondary'}
          aria-pressed={isPaused}
          data-ub19f-pause=""
          onClick={card.togglePause}
        >
          <PauseIcon aria-hidden="true" />
          {isPaused ? t('Продолжить') : t('r20a.pause')}
        </Button>
      </div>
      <div className="rows rows--plain">
        <BridgeToggle
          name="view"
          icon={<Eye />}
          title={t('Видеть экран')}
          hint={t('Вы и боты видите экран этого компьютера')}
          isOn={status.viewEnabled}
          onChange={card.setView}
        />
        <BridgeToggle
          name="control"
          icon={<MousePointerClick />}
          title={t('Управление')}
          hint={t('Боты могут нажимать и печатать')}
          isOn={status.controlEnabled}
          onChange={card.setControl}
        />
        <BridgeToggle
          name="awake"
          icon={<Coffee />}
          title={t('Не засыпать')}
          hint={t('Компьютер не засыпает, пока подключён')}
          isOn={status.keepAwake}
          onChange={card.setAwake}
        />
      </div>
      {status.memoryOnlyCredential && (
        <p>
          {t(
            'На этом компьютере нет системной связки ключей: привязка действует до перезапуска Tolva.app.',
          )}
        </p>
      )}
      <UnlinkButton card={card} canUnlink={status.deviceId !== null} />
    </>
  );
}
