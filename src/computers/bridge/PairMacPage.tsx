/*
 * Lets the user approve the code that the desktop app shows, and points to the app itself. Two
 * independent requests feed the page: a probe of the bridge on this computer, which selects the
 * notice and the links, and the approval, which starts on a click. The result of the approval
 * becomes a state that the confirmation section renders. Without a code that section is left out,
 * but the notice and links still work.
 */
import { useEffect, useState } from 'react';
import { cloudOrigins } from '../../engine/client/addresses';
import { asRecord, isRecord } from '../../engine/records/coerce';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { StandalonePage } from '../../shell/kit/StandalonePage';
import { fetchLocalBridgeStatus } from '../macs/bridgeFinder/detectBridge';
import { findInstallers } from '../macs/bridgeFinder/installers';
import { fetchDeviceJson } from '../macs/macDevicesApi';
import { bridgeConnectLink } from './bridgeDeepLinks';
import { bridgeHostName } from './bridgeUrls';
import './PairMacPage.css';

const PROBE_TIMEOUT_MS = 1500;

/**
 * "checking" lasts until the probe has answered; the page shows no notice for it or for "none".
 */
type BridgeOwner = 'checking' | 'tolva_app' | 'standalone' | 'none';

/**
 * The message exists in the error phase alone, so the phase must be checked before reading it.
 */
type ApprovalState =
  { phase: 'idle' | 'busy' | 'signin' | 'done' } | { phase: 'error'; message: string };

/**
 * Detects which bridge app, the program through which bots control a computer, runs on the
 * computer that shows this page.
 */
function useBridgeOwner(): BridgeOwner {
  const [owner, setOwner] = useState<BridgeOwner>('checking');
  useEffect(() => {
    // The probe may answer after the page is gone. The cleanup clears this flag, and the late
    // answer is dropped.
    let isShown = true;
    fetchLocalBridgeStatus(PROBE_TIMEOUT_MS).then((response) => {
      if (!isShown) return;
      const isTolvaApp = asRecord(response).owner === 'tolva_app';
      // The order matters, because an answer from the app is a record too. An owner of "tolva_app"
      // gives that value, a record with any other owner counts as "standalone", and an answer that
      // is not a record means "none".
      setOwner(isTolvaApp ? 'tolva_app' : isRecord(response) ? 'standalone' : 'none');
    });
    return () => {
      isShown = false;
    };
  }, []);
  return owner;
}

async function approve(userCode: string): Promise<ApprovalState> {
  const fail = (message: string): ApprovalState => ({ phase: 'error', message });
  // A rejected request becomes null, so the caller gets an error state instead of an exception.
  // Without this, the confirm button would stay disabled in the busy phase.
  const response = await fetchDeviceJson('/api/cloud-auth/mac-bridge/device-approve', {
    userCode,
  }).catch(() => null);
  if (!response) return fail(translate('Не удалось подтвердить. Проверьте связь.'));
  const { status } = response;
  if (status >= 200 && status <= 299) return { phase: 'done' };
  // A missing sign-in is not treated as an error: the section then offers to sign in instead of to
  // confirm.
  if (status === 401 || status === 403) return { phase: 'signin' };
  // 404 and 410 mean that this code is of no use, so the text sends the user back to the app for a
  // new one. Other codes, such as 500, suggest trying again with the same code.
  return status === 404 || status === 410
    ? fail(translate('Код не найден или истёк. Нажмите «Подключить» в Tolva.app ещё раз.'))
    : fail(translate('Не удалось подтвердить. Попробуйте ещё раз.'));
}

function Confirmation({ userCode }: { userCode: string }) {
  const { t } = useI18n();
  const [approval, setApproval] = useState<ApprovalState>({ phase: 'idle' });
  const isBusy = approval.phase === 'busy';
  const confirm = async () => {
    // Replaces an earlier error too, so the old message disappears while the new attempt runs.
    setApproval({ phase: 'busy' });
    setApproval(await approve(userCode));
  };
  const signIn = () => {
    // The path is encoded as a whole, so that its own question mark stays inside the next
    // parameter. The code ABCD-1234 gives /?next=%2Fpair-mac%3Fcode%3DABCD-1234. The assignment
    // loads a new page, and the approval state here is lost.
    const next = `/pair-mac?code=${userCode}`;
    window.location.assign(`/?next=${encodeURIComponent(next)}`);
  };
  if (approval.phase === 'done') {
    return (
      <section role="status" data-pm19f-done="">
        <h2>{t('Готово — компьютер привязан')}</h2>
        <p>{t('Вернитесь в Tolva.app — подключение завершится само за несколько секунд.')}</p>
      </section>
    );
  }
  // After an error the confirm button is enabled again below the same code, so the user can repeat
  // the attempt. In the sign-in phase another button takes its place.
  return (
    <section data-pm19f-confirm="">
      <h2>{t('Код с вашего компьютера')}</h2>
      <output className="pm19f__code" data-pm19f-code="">
        {userCode}
      </output>
      <p>{t('Подтверждайте, только если этот код показан в Tolva.app на вашем компьютере.')}</p>
      {approval.phase === 'signin' ? (
        <Button variant="primary" onClick={signIn}>
          {t('Войти в Tolva Cloud и подтвердить')}
        </Button>
      ) : (
        <Button variant="primary" disabled={isBusy} data-pm19f-approve="" onClick={confirm}>
          {isBusy && <Spinner />}
          {t('Подтвердить привязку')}
        </Button>
      )}
      {approval.phase === 'error' && (
        <p className="form-error" role="alert">
          {approval.message}
        </p>
      )}
    </section>
  );
}

/** Links that open or download the app, if this deployment offers it. */
function AppLinks({ userCode, owner }: { userCode: string | null; owner: BridgeOwner }) {
  const { t } = useI18n();
  // The first origin is used for the download link. With an empty list cloud is undefined and the
  // link is omitted.
  const [cloud] = cloudOrigins();
  const { protocol, origin } = window.location;
  // The origin of this page is handed over when it was loaded over https; otherwise the link
  // builder gets undefined and has to manage without it.
  const link = bridgeConnectLink(userCode, protocol === 'https:' ? origin : undefined);
  const installers = findInstallers(null);
  // The open button needs a reason to exist: a code, a cloud origin or the app found on this
  // computer. With a code it is secondary, because confirming is the main action of the page then;
  // without one it becomes primary.
  return (
    <footer>
      {(userCode || cloud || owner === 'tolva_app') && (
        <Button
          variant={userCode ? 'secondary' : 'primary'}
          data-pm19f-open-app=""
          data-href={link}
          onClick={() => window.location.assign(link)}
        >
          {t('Открыть в Tolva.app')}
        </Button>
      )}
      {cloud && <a href={`${cloud}/download`}>{t('Ещё нет Tolva.app? Скачать для macOS')}</a>}
      {installers && (
        <p>
          <a href={installers.dmg}>{t('Скачать лёгкий Tolva Bridge отдельно')}</a>{' '}
          {t('Только мост, без полного Tolva.app')}
        </p>
      )}
    </footer>
  );
}

/** The page on which the signed-in user confirms the pairing code of a computer. */
export function PairMacPage({ userCode }: { userCode: string | null }) {
  const { t } = useI18n();
  const owner = useBridgeOwner();
  const title = t('Подключение компьютера · Tolva');
  // Depends on the translated title, so a change of language updates the browser tab as well.
  useEffect(() => {
    document.title = title;
  }, [title]);
  // The detected owner is also exposed as a data attribute, including the two values without a
  // notice.
  return (
    <StandalonePage className="pm19f" data-pair-mac-r19f="" data-local-owner={owner}>
      <main>
        <div>
          <span className="eyebrow">{t('Tolva Cloud · привязка компьютера')}</span>
          <h1>{t('Подключить этот компьютер к Tolva Cloud')}</h1>
          <p>
            {t(
              'Боты на {value0} смогут видеть экран и работать на этом компьютере. Пауза — в один клик в шапке Tolva.app и в меню-баре.',
              { value0: bridgeHostName() },
            )}
          </p>
        </div>
        {userCode && <Confirmation userCode={userCode} />}
        {(owner === 'tolva_app' || owner === 'standalone') && (
          <p data-pm19f-owner={owner}>
            {owner === 'tolva_app'
              ? t('Tolva.app со встроенным Bridge уже работает на этом компьютере.')
              : t(
                  'Работает отдельный Tolva Bridge. Откройте Tolva.app — переключение в один клик, компьютер останется онлайн.',
                )}
          </p>
        )}
        <AppLinks userCode={userCode} owner={owner} />
      </main>
    </StandalonePage>
  );
}
