/*
 * Shows signed-out visitors the ways to sign in, together with the invite they came with, and the
 * ways to install the app or connect a computer. The saved invite is checked first with the
 * server, and the result goes to the banner and decides whether the sign-in form still works with
 * that invite. The content stays hidden until the status of the e-mail sign-in has loaded. The
 * page switches between a sign-in view and a connect view, and gives both the sign-in methods the
 * same `onConnected`.
 */
import { useEffect, useRef, useState } from 'react';
import { checkInvite, type InviteTarget } from '../../engine/endpoints/sharing';
import { phoneApp } from '../../engine/phoneApp';
import { useI18n } from '../../i18n/I18nProvider';
import { sharingErrorInfo } from '../../sharing/sharingErrors';
import { hasInstallers } from '../../shell/device/installer';
import { pendingInviteCode } from '../../shell/device/inviteLabels';
import { type PendingInvite, usePendingInvite } from '../../shell/device/pendingInvites';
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
import { getEmailSignInStatus } from './cloudAuth';
import { SignInInviteBanner } from './SignInInviteBanner';
import { useDarkPage } from './useDarkPage';
import './LandingPage.css';

/** Other errors say nothing about the invite, such as a broken connection. */
const refusals = /^ERR_(INVALID_CODE|INVITE_(NOT_FOUND|EXHAUSTED|EXPIRED|REVOKED|PAUSED))$/;

/**
 * Both fields are null if there is no invite, and also if the check failed for a reason that says
 * nothing about the invite.
 */
interface InviteCheck {
  /**
   * `loadInvite` stores an error code here, and `useInviteCheck` replaces it with the text for the
   * user.
   */
  refusal: string | null;
  target: InviteTarget | null;
}

/**
 * Turns a failed check into a result instead of a rejection. An empty code makes no request. For
 * example, `ERR_INVITE_EXPIRED` is returned as the refusal, but a lost connection gives null for
 * both fields, so the invite stays usable for the sign-in.
 */
async function loadInvite(code: string): Promise<InviteCheck> {
  try {
    return { refusal: null, target: code ? await checkInvite(code) : null };
  } catch (failure) {
    const { code: refusal } = sharingErrorInfo(failure);
    return { refusal: refusals.test(refusal) ? refusal : null, target: null };
  }
}

/** Checks the saved invite. Returns why it is no longer valid, or what it opens. */
function useInviteCheck(invite: PendingInvite | null): InviteCheck {
  // The code is also the key of the query, so another saved invite leads to another check. Without
  // an invite it is the empty string.
  const code = invite ? pendingInviteCode(invite) : '';
  const { answer } = useQuery(code, () => loadInvite(code));
  const refusal = answer?.refusal ?? null;
  return { refusal: refusal && sharingErrorInfo(refusal).text, target: answer?.target ?? null };
}

interface LandingPageProps {
  /**
   * Called after the sign-in. Reloads the session and resolves to whether this browser is signed
   * in.
   */
  onConnected: () => Promise<boolean>;
}

/** The start page of a public address for signed-out users. */
export function LandingPage({ onConnected }: LandingPageProps) {
  const { t } = useI18n();
  const invite = usePendingInvite();
  const { refusal, target } = useInviteCheck(invite);
  const [view, setView] = useState<'signin' | 'connect'>('signin');
  // A counter and not a flag, so that each click gives the download block a new value: 0, then 1,
  // then 2. A flag that is already true would not change on the second click.
  const [openSignal, setOpenSignal] = useState(0);
  const downloads = useRef<HTMLDivElement>(null);
  const connectButton = useRef<HTMLButtonElement>(null);
  useDarkPage();
  const { answer: emailSignIn, isLoading } = useQuery('', getEmailSignInStatus);
  const showSignIn = () => setView('signin');
  // The back action is taken over only in the connect view, where it returns to the sign-in.
  useBack(view === 'connect' ? showSignIn : null);

  // Runs after loading, because elements inside the hidden `main` cannot take the focus. It also
  // runs on the return from the connect view: the button that was clicked there is gone, so the
  // focus moves to the button that opens that view.
  useEffect(() => {
    // Does not take the focus from the field for a sign-in code, which is focused if a code is
    // pending.
    const isFree = document.activeElement === document.body;
    if (view === 'signin' && !isLoading && isFree)
      connectButton.current?.focus({ preventScroll: true });
  }, [view, isLoading]);

  // Opens the download block, scrolls to it and focuses its first link or button. `preventScroll`
  // keeps the focus from jumping there and cutting off the smooth scroll.
  const showDownloads = () => {
    setOpenSignal((count) => count + 1);
    downloads.current?.scrollIntoView({ behavior: 'smooth', block: 'center' });
    downloads.current?.querySelector<HTMLElement>('a, button')?.focus({ preventScroll: true });
  };

  // A refused invite is not passed to the sign-in form, so its steps are not shown, while the
  // banner still explains the refusal. If the phone app provides `openPairing`, the last button
  // calls it instead of opening the connect view. `hidden` keeps the content mounted during
  // loading, so its components already run.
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
            <SignInInviteBanner refusal={refusal} target={target} />
            <CloudSignInCard
              invite={refusal ? null : invite}
              isInLog={emailSignIn?.isInLog ?? false}
              onConnected={onConnected}
              onNoInvite={hasInstallers() ? showDownloads : undefined}
            />
            <CloudQrSignIn onConnected={onConnected} />
            {hasInstallers() && (
              <>
                <p className="landing574__or">{t('или')}</p>
                <div ref={downloads}>
                  <DownloadBlock openSignal={openSignal} />
                </div>
              </>
            )}
            <Button
              ref={connectButton}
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
