import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { LinkAccessHelp } from './LinkAccessHelp';
import type { ShareAudience as Audience } from './shareRecords';
import type { ShareSession } from './shareSession';

const audienceTexts: Record<Audience, string> = {
  everybody: 'Страницу сможет открыть любой, у кого есть ссылка.',
  home: 'Страница откроется только в вашей домашней сети.',
  devices: 'Страницу смогут открыть только ваши устройства.',
  phones: 'Страницу смогут открыть только ваши телефоны.',
  here: 'Страница откроется только на этом компьютере.',
};

/**
 * Explains who will be able to open the link. The element also exists while the audience is
 * loading, so that the form does not move.
 */
export function ShareAudience({ session }: { session: ShareSession }) {
  const { t } = useI18n();
  const audience = useStore(session.view, (state) => state.audience);
  return (
    <div className="canvas-seq78__hint canvas-seq78__audience">
      {audience && <p>{t(audienceTexts[audience])}</p>}
      {audience && audience !== 'everybody' && (
        <LinkAccessHelp audience={audience} onOpened={session.sync} />
      )}
    </div>
  );
}
