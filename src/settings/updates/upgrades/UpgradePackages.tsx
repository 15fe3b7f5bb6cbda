/*
 * Renders the upgrade packages with an introduction that fits where the app runs and whether
 * requests are taken. It starts from a local catalogue and replaces it once loading finishes. The
 * section holds the mail address and the id of the open form, and hands both down to the cards,
 * which send the requests themselves.
 */
import { useEffect, useState } from 'react';
import { onCloudHost } from '../../../engine/client/addresses';
import { useI18n } from '../../../i18n/I18nProvider';
import { Spinner } from '../../../shell/kit/Spinner';
import { loadUpgradeCatalog, usualCatalog } from './catalogue';
import { UpgradeCard } from './UpgradeCard';
import '../../frame/settings.css';
import './upgrades.css';

/**
 * These Russian texts are passed to t when shown, so they serve as translation keys too, and a
 * change here must be matched in the translations.
 */
const inCloud =
  'Вы уже работаете в облачной версии (бета). Платные пакеты в раннем доступе: заявка уходит прямо команде Tolva, списаний нет.';
const atHome =
  'Сейчас Tolva работает на вашем компьютере и ваших подписках — бесплатно. Списаний нет: можно только запросить доступ.';
const closed =
  'Сейчас Tolva работает на вашем компьютере и ваших подписках — бесплатно. Запросить эти пакеты отсюда нельзя: заявку здесь некому принять.';

/** What can be had besides, in early access: nothing is charged, one only asks for it. */
export function UpgradePackagesSection() {
  const { t } = useI18n();
  const [catalog, setCatalog] = useState(usualCatalog);
  const [isLoading, setIsLoading] = useState(true);
  // One id for the whole list means that at most one form is open at a time.
  const [openId, setOpenId] = useState<string | null>(null);
  const [email, setEmail] = useState('');
  useEffect(() => {
    // The effect's cleanup turns this off, so an answer that arrives after unmounting changes no
    // state.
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
  const about = () => {
    // This check comes first because a catalogue that takes no requests needs the closed text on
    // the cloud host as well.
    if (!catalog.takesRequests) return closed;
    return onCloudHost() ? inCloud : atHome;
  };
  return (
    <section className="settings-card upgrades566" data-upgrades566="">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Тариф и облако')}</span>
        <h3>{t('Пакеты апгрейда')}</h3>
        {isLoading && <Spinner label={t('Загружаем пакеты')} />}
      </header>
      <p data-upgrade-closed={catalog.takesRequests ? undefined : ''}>{t(about())}</p>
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
