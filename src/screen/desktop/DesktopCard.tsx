/*
 * Shows the saved address of a remote desktop and switches in place between the actions and the
 * form that edits it. The address has three states that decide what renders: undefined hides the
 * card, null offers to connect a desktop, and a text also offers to watch it.
 */
import { useEffect, useState } from 'react';
import { onCloudHost } from '../../engine/client/addresses';
import { getDesktopAddress } from '../../engine/endpoints/remoteDesktop';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { DesktopForm } from './DesktopForm';
import '../../settings/layout/settings.css';
import './DesktopCard.css';

/** Connects the screen of another computer and opens it in a dialog. */
export function DesktopCard({ onWatch }: { onWatch?: () => void }) {
  const { t } = useI18n();
  const { engine, navigation } = useWorkspace();
  const [address, setAddress] = useState<string | null>();
  const [isChoosing, setChoosing] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: loads the address again after the form closes, which may have changed it
  useEffect(() => {
    // On a cloud host the address is never requested, so it stays undefined and the card stays
    // hidden.
    if (onCloudHost()) return;
    // A failed request changes nothing: the card stays hidden after a first failure and keeps the
    // earlier address after a later one.
    getDesktopAddress(engine.api).then(setAddress, () => {});
  }, [engine, isChoosing]);
  if (address === undefined) return null;
  const watch = () => {
    onWatch?.();
    navigation.open('live');
  };
  return (
    <section className="settings-card" data-desktop-card="">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Экран по VNC')}</span>
        <h3>{address ?? t('Экран другого компьютера')}</h3>
      </header>
      {isChoosing ? (
        <DesktopForm onDone={() => setChoosing(false)} />
      ) : (
        <>
          <p>
            {t(
              'Смотрите на экран другого компьютера и управляйте им отсюда. Боты на нём не работают.',
            )}
          </p>
          <div className="settings-card__actions">
            {address && (
              <Button variant="primary" onClick={watch}>
                {t('Смотреть экран')}
              </Button>
            )}
            <Button onClick={() => setChoosing(true)}>
              {address ? t('Изменить') : t('Подключить рабочий стол')}
            </Button>
          </div>
        </>
      )}
    </section>
  );
}
