import { LinkAccessHelp } from '../content/share/LinkAccessHelp';
import { useI18n } from '../i18n/I18nProvider';
import { getLinkAudience, setReachableOrigin, useShareableLink } from './shareableLink';
import './LinkAudience.css';

const audienceTexts = {
  here: 'Ссылка откроется только на этом компьютере.',
  home: 'Ссылка откроется только в вашей домашней сети.',
  devices: 'Ссылка откроется только в вашей сети Tailscale.',
};

/**
 * Warns that other people cannot open the link yet, and offers to make this computer reachable.
 * Renders nothing if everybody can open it.
 */
export function LinkAudience({ url }: { url: string }) {
  const { t } = useI18n();
  const audience = getLinkAudience(useShareableLink(url));
  if (audience === 'everybody') return null;
  return (
    <div className="link-audience">
      <p>{t(audienceTexts[audience])}</p>
      <LinkAccessHelp isInvitation audience={audience} onOpened={setReachableOrigin} />
    </div>
  );
}
