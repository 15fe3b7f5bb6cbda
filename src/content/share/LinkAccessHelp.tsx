/*
 * Renders a collapsible block with up to two ways to let more people open a link. The home network
 * part appears only for the audience `here` in a loopback session; it switches Wi‑Fi access on
 * through the engine and hands the resulting origin to the parent. The internet part is always
 * present and only gives written steps, which differ between an invitation and a page.
 */
import { engineLocation } from '../../engine/client/addresses';
import { setRemoteAccess } from '../../engine/endpoints/remoteAccess';
import { isLoopbackHost } from '../../engine/hosts';
import { asRecord } from '../../engine/records/coerce';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { ShareAudience } from './shareRecords';
import './LinkAccessHelp.css';

interface LinkAccessHelpProps {
  /** Who can open the link at present. */
  audience: Exclude<ShareAudience, 'everybody'>;
  /** Whether the link is an invitation, whose recipient has to sign in, and not just a page. */
  isInvitation?: boolean;
  /**
   * Called when devices in the home network can open links. `origin` is the address that links
   * have from then on.
   */
  onOpened: (origin: string) => void;
}

/** Explains how to make a link accessible to other people. */
export function LinkAccessHelp({ audience, isInvitation = false, onOpened }: LinkAccessHelpProps) {
  const { t } = useI18n();
  return (
    <details className="open-to-others">
      <summary>{t('Как открыть её другим')}</summary>
      {audience === 'here' && <HomeNetworkAccess onOpened={onOpened} />}
      <InternetAccess isInvitation={isInvitation} />
    </details>
  );
}

/** Enables access from the home network. Only available on the engine's own computer. */
function HomeNetworkAccess({ onOpened }: Pick<LinkAccessHelpProps, 'onOpened'>) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error } = useAction();
  const isLocalSession = useStore(engine, ({ session }) => session?.kind === 'loopback');
  // Both checks have to pass, and a session that is not there yet fails the first one. The return
  // stands below the hooks because React needs the same hooks in the same order on every render.
  if (!isLocalSession || !isLoopbackHost()) return null;
  const open = () =>
    run('open', async () => {
      const { routes } = await setRemoteAccess(engine.api, 'wifi', true);
      // The reply is narrowed step by step, and `onOpened` runs only when the Wi‑Fi route has a
      // string origin. If the request rejects, this line is never reached and the parent hears
      // nothing.
      const { origin } = asRecord(asRecord(routes).wifi);
      if (typeof origin === 'string') onOpened(origin);
    });
  return (
    <section>
      <h4>{t('Гостям у вас дома')}</h4>
      <p>{t('Ссылка откроется в вашей сети Wi‑Fi. Закрыть можно в настройках, «Устройства».')}</p>
      <Button size="sm" disabled={running !== null} onClick={open}>
        {running && <Spinner />}
        {t('Открыть в домашней сети')}
      </Button>
      {error && <FormError>{error}</FormError>}
    </section>
  );
}

function InternetAccess({ isInvitation }: { isInvitation: boolean }) {
  const { t } = useI18n();
  const { hostname, origin } = engineLocation();
  // On a loopback host the page's own origin is the local address that a tunnel on that computer
  // has to point to. From another device that origin could mislead, so the step shows the app's
  // name instead.
  const target = isLoopbackHost(hostname) ? origin : 'Tolva';
  // An invitation needs sign-in, so its command gets the extra variable and the hint about the two
  // page paths is left out.
  return (
    <section>
      <h4>{t('Друзьям в других местах')}</h4>
      <p>{t('Для этого Tolva нужен адрес в интернете. Он настраивается один раз:')}</p>
      <ol>
        <li>
          {t(
            'На компьютере, где работает Tolva, заведите туннель к {value0}, например Cloudflare Tunnel.',
            { value0: target },
          )}{' '}
          {!isInvitation && t('Для страниц хватит путей /s/ и /v1/.')}
        </li>
        <li>
          {t('Запустите Tolva заново с именем туннеля:')}
          <code>
            {isInvitation
              ? 'TOLVA_HOSTS=tolva.example.org TOLVA_SIGN_IN=1 npm start'
              : 'TOLVA_HOSTS=tolva.example.org npm start'}
          </code>
          {isInvitation && t('Тогда входят все, и вы тоже: код для вас покажет терминал.')}
        </li>
        <li>{t('Создайте ссылку ещё раз.')}</li>
      </ol>
    </section>
  );
}
