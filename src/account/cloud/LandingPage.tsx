import { useEffect, useRef, useState } from 'react';
import { phoneApp } from '../../engine/phoneApp';
import { useI18n } from '../../i18n/I18nProvider';
import { hasInstallers } from '../../shell/device/installer';
import { usePendingInvite } from '../../shell/device/pendingInvites';
import { BrandMark } from '../../shell/kit/BrandMark';
import { Button } from '../../shell/kit/Button';
import { StandalonePage } from '../../shell/kit/StandalonePage';
import { useBack } from '../../shell/kit/useBack';
import { useQuery } from '../../shell/kit/useQuery';
import { ConnectComputerCard } from '../install/ConnectComputerCard';
import { DownloadBlock } from '../install/DownloadBlock';
import { IosInstallHint } from '../install/IosInstallCard';
import { CloudQrSignIn } from '../qr/CloudQrSignIn';
import { CloudSignInCard } from './CloudSignInCard';
import { askEmailSignIn } from './cloudAuth';
import { SignInInviteBanner } from './SignInInviteBanner';
import { useDarkPage } from './useDarkPage';
import { useInvitation } from './useInvitation';
import './LandingPage.css';

interface LandingPageProps {
  /** Reads the session again; resolves to whether this browser is signed in. */
  onConnected: () => Promise<boolean>;
}

/** What a public address shows to whoever is not signed in. */
export function LandingPage({ onConnected }: LandingPageProps) {
  const { t } = useI18n();
  const invite = usePendingInvite();
  const { refusal, goal } = useInvitation(invite);
  const [view, setView] = useState<'signin' | 'connect'>('signin');
  const [openSignal, setOpenSignal] = useState(0);
  const offer = useRef<HTMLDivElement>(null);
  const toConnect = useRef<HTMLButtonElement>(null);
  useDarkPage();
  const { answer: emailSignIn, isLoading } = useQuery('', askEmailSignIn);
  const showSignIn = () => setView('signin');
  useBack(view === 'connect' ? showSignIn : null);

  useEffect(() => {
    // A code that is awaited has its own field.
    const isFree = document.activeElement === document.body;
    if (view === 'signin' && !isLoading && isFree)
      toConnect.current?.focus({ preventScroll: true });
  }, [view, isLoading]);

  const showOffer = () => {
    setOpenSignal((count) => count + 1);
    offer.current?.scrollIntoView({ behavior: 'smooth', block: 'center' });
    offer.current?.querySelector<HTMLElement>('a, button')?.focus({ preventScroll: true });
  };

  return (
    <StandalonePage
      className={invite ? 'landing574 landing574--invite' : 'landing574'}
      data-theme="dark"
      data-r20e-invite={invite?.kind}
    >
      <main className="landing574__main" hidden={isLoading}>
        <div className="landing574__hero">
          <BrandMark />
          <h1>{t('Добро пожаловать в Tolva')}</h1>
          <p>{t('Ваш личный AI-помощник на компьютере и в облаке.')}</p>
        </div>
        <IosInstallHint />
        {view === 'signin' ? (
          <>
            <SignInInviteBanner refusal={refusal} goal={goal} />
            <CloudSignInCard
              invite={refusal ? null : invite}
              isInLog={emailSignIn?.isInLog ?? false}
              onConnected={onConnected}
              onNoInvite={hasInstallers() ? showOffer : undefined}
            />
            <CloudQrSignIn onConnected={onConnected} />
            {hasInstallers() && (
              <>
                <p className="landing574__or">{t('или')}</p>
                <div ref={offer}>
                  <DownloadBlock openSignal={openSignal} />
                </div>
              </>
            )}
            <Button
              ref={toConnect}
              variant="ghost"
              onClick={phoneApp()?.openPairing ?? (() => setView('connect'))}
            >
              {t('Tolva уже установлен? Подключить телефон →')}
            </Button>
          </>
        ) : (
          <>
            <Button variant="ghost" size="sm" onClick={showSignIn}>
              {t('Вернуться ко входу')}
            </Button>
            <ConnectComputerCard />
          </>
        )}
      </main>
      <footer>{t('Ваши данные под вашим контролем · без рекламы и трекеров')}</footer>
    </StandalonePage>
  );
}
