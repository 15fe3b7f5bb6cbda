/*
 * Loads the upgrade catalogue and lists its enabled packages as cards under a matching
 * introduction. The built-in catalogue fills the first render, and the loaded one takes its place.
 * State that the cards share, namely the typed address and the open form, lives here; the outcome
 * of a request stays inside its card.
 */
import { useEffect, useState } from 'react';
import { onCloudHost } from '../../../engine/client/addresses';
import { useI18n } from '../../../i18n/I18nProvider';
import { Spinner } from '../../../shell/kit/Spinner';
import { defaultCatalog, loadUpgradeCatalog } from './catalogue';
import { UpgradeCard } from './UpgradeCard';
import '../../layout/settings.css';
import './upgrades.css';

/**
 * The Russian text doubles as the key given to t, so an edit here needs the same edit in the
 * translations.
 */
const cloudText =
  'Вы уже работаете в облачной версии (бета). Платные пакеты в раннем доступе: заявка уходит прямо команде Tolva, списаний нет.';
const localText =
  'Сейчас Tolva работает на вашем компьютере и вашем доступе к ИИ — бесплатно. Списаний нет: можно только запросить доступ.';
const closedText =
  'Сейчас Tolva работает на вашем компьютере и вашем доступе к ИИ — бесплатно. Запросить эти пакеты отсюда нельзя: заявку здесь некому принять.';

/**
 * Lists the paid packages in early access. Users can only ask for access, and nobody is charged
 * yet.
 */
export function UpgradePackagesSection() {
  const { t } = useI18n();
  const [catalog, setCatalog] = useState(defaultCatalog);
  // While this is true the cards get takesRequests as false. The default catalogue says true, so
  // without this a request button could appear and then vanish when the server's answer arrives.
  const [isLoading, setIsLoading] = useState(true);
  // Opening a second card replaces the id and so closes the first form; the typed address survives
  // because it is kept separately.
  const [openId, setOpenId] = useState<string | null>(null);
  const [email, setEmail] = useState('');
  useEffect(() => {
    // Guards against setting state after unmounting: the request itself isn't cancelled, its
    // answer is just ignored.
    let isShown = true;
    loadUpgradeCatalog().then((found) => {
      if (!isShown) return;
      setCatalog(found);
      setIsLoading(false);
    });
    return () => {
      isShown = false;
    };
  }, []);
  const getIntro = () => {
    // A catalogue without requests takes priority over the host, so the cloud text can't promise a
    // request that has no button.
    if (!catalog.takesRequests) return closedText;
    return onCloudHost() ? cloudText : localText;
  };
  return (
    <section className="settings-card upgrades566" data-upgrades566="">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Тариф и облако')}</span>
        <h3>{t('Пакеты апгрейда')}</h3>
        {isLoading && <Spinner label={t('Загружаем пакеты')} />}
      </header>
      <p data-upgrade-closed={catalog.takesRequests ? undefined : ''}>{t(getIntro())}</p>
      <ul>
        {catalog.packages
          .filter(({ enabled }) => enabled)
          .map((offer) => (
            <UpgradeCard
              key={offer.id}
              offer={offer}
              email={email}
              onEmail={setEmail}
              isOpen={openId === offer.id}
              onOpen={() => setOpenId(offer.id)}
              takesRequests={!isLoading && catalog.takesRequests}
            />
          ))}
      </ul>
    </section>
  );
}
