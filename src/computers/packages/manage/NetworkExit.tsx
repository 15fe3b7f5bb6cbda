/*
 * Draws the choice between the two network modes and holds no state of its own: everything shown
 * comes from exit, and a choice goes back through switchTo. If the home IP is not available, a
 * hint replaces the choice together with its note and sign-in link.
 */
import { ExternalLink } from 'lucide-react';
import { useId } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { RadioGroup } from '../../../shell/kit/RadioGroup';
import type { NetworkMode } from '../packageRecords';
import type { useNetworkExit } from './useNetworkExit';

/** Selects whether websites see the IP address of the server or of the user's home. */
export function NetworkExit({ exit }: { exit: ReturnType<typeof useNetworkExit> }) {
  const { t } = useI18n();
  const title = useId();
  // While a switch is running, switching is joined to the group name, as in
  // seq66-net:tailscale_exit, so the prefix must match the name of the RadioGroup. The option ids
  // must stay valid NetworkMode values, because the chosen id is cast without a check.
  const { mode, isAvailable, switching, note, authUrl, switchTo } = exit;
  return (
    <section className="t21-part" data-seq66-network={isAvailable ? mode : 'unavailable'}>
      <h3 id={title}>{t('Сеть для сайтов')}</h3>
      {isAvailable ? (
        <>
          <RadioGroup
            name="seq66-net"
            labelledBy={title}
            options={[
              { id: 'server_ip', label: t('Стандартный IP') },
              { id: 'tailscale_exit', label: t('Мой домашний IP (Tailscale)') },
            ]}
            value={mode}
            saving={switching && `seq66-net:${switching}`}
            onChoose={(id) => switchTo(id as NetworkMode)}
          />
          <p className="t21-hint">
            {t(
              'Банки и магазины видят твой обычный домашний или рабочий адрес — меньше проверок и капчи. Работает через твой собственный Tailscale; Tolva не хранит ключи.',
            )}
          </p>
          {authUrl && (
            <a
              className="button button--primary manage-link"
              href={authUrl}
              target="_blank"
              rel="noopener noreferrer"
            >
              <ExternalLink aria-hidden="true" />
              {t('Подтвердить в Tailscale')}
            </a>
          )}
          {note && <p role="status">{note}</p>}
        </>
      ) : (
        <p className="t21-hint">
          {t(
            'Домашний IP доступен на выделенном облачном компьютере и на своём сервере. Здесь сайты видят стандартный адрес Tolva.',
          )}
        </p>
      )}
    </section>
  );
}
