import { OpenToOthers } from '../content/share/OpenToOthers';
import { useI18n } from '../i18n/I18nProvider';
import { audienceOfLink, openLinksAt, useLinkForOthers } from './linkForOthers';
import './LinkAudience.css';

const limits = {
  here: 'Ссылка откроется только на этом компьютере.',
  home: 'Ссылка откроется только в вашей домашней сети.',
  devices: 'Ссылка откроется только в вашей сети Tailscale.',
};

/** Who cannot open the links that are made here, and what it takes until they can. */
export function LinkAudience({ url }: { url: string }) {
  const { t } = useI18n();
  const audience = audienceOfLink(useLinkForOthers(url));
  if (audience === 'everybody') return null;
  return (
    <div className="link-audience">
      <p>{t(limits[audience])}</p>
      <OpenToOthers isInvitation audience={audience} onOpened={openLinksAt} />
    </div>
  );
}
