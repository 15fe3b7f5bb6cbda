import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { autofillOffField } from '../forms/autofillFields';
import { CopyButton } from './CopyButton';
import { shareUrl } from './records';
import type { ShareSession } from './shareSession';

/** The link that was just created, ready to be taken along. */
export function FreshLink({ session }: { session: ShareSession }) {
  const { t } = useI18n();
  const id = useStore(session.view, (state) => state.freshId);
  if (!id) return null;
  return (
    <div className="canvas-seq78__fresh" data-share-fresh-seq78="">
      <input
        {...autofillOffField('tolva-share-url')}
        className="text-input canvas-seq78__input"
        aria-label={t('Ссылка')}
        readOnly
        value={shareUrl(id)}
        onFocus={(event) => event.target.select()}
      />
      <CopyButton session={session} id={id} data-share-copy-seq78="" />
    </div>
  );
}
