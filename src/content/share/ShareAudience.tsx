import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { OpenToOthers } from './OpenToOthers';
import type { ShareAudience as Audience } from './records';
import type { ShareSession } from './shareSession';

const texts: Record<Audience, string> = {
  everybody: 'Страницу сможет открыть любой, у кого есть ссылка.',
  home: 'Страница откроется только в вашей домашней сети.',
  devices: 'Страницу смогут открыть только ваши устройства.',
  phones: 'Страницу смогут открыть только ваши телефоны.',
  here: 'Страница откроется только на этом компьютере.',
};

/** Who can open a link, said before there is one. It has its place before the engine has answered. */
export function ShareAudience({ session }: { session: ShareSession }) {
  const { t } = useI18n();
  const audience = useStore(session.view, (state) => state.audience);
  return (
    <div className="canvas-seq78__hint canvas-seq78__audience">
      {audience && <p>{t(texts[audience])}</p>}
      {audience && audience !== 'everybody' && (
        <OpenToOthers audience={audience} onOpened={session.sync} />
      )}
    </div>
  );
}
