/*
 * Shows at most one toast, chosen by rank: a notice of the engine, then an offer with an action,
 * then the news that a new release is ready. A lower one is hidden but not cleared, so it appears
 * once those above it are closed. Each toast closes by resetting the store it came from.
 */
import { Suspense } from 'react';
import { release } from '../../engine/loading/newRelease';
import { useI18n } from '../../i18n/I18nProvider';
import { lazyNamed } from '../kit/lazyNamed';
import { useStore } from '../kit/useStore';
import { useWorkspace } from '../screens/useWorkspace';
import { offerNotice } from '../stores/offerNotice';

const AppToast = lazyNamed(() => import('../theme/AppToast'), 'AppToast');

const closeOffer = () => offerNotice.set({ offer: null });

export function Notice() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const notice = useStore(engine, (state) => state.notice);
  const { offer } = useStore(offerNotice, (state) => state);
  const { isNewReady } = useStore(release, (state) => state);
  return (
    <Suspense fallback={null}>
      {notice ? (
        <AppToast notice={notice} onClose={() => engine.setNotice(null)} />
      ) : offer ? (
        <AppToast
          notice={offer.text}
          action={{
            label: offer.label,
            run: () => {
              // Closes before running. If `run` puts up a new offer, closing afterwards would wipe
              // that one out.
              closeOffer();
              offer.run();
            },
          }}
          onClose={closeOffer}
        />
      ) : (
        isNewReady && (
          <AppToast
            notice={t('Новая версия Tolva готова.')}
            action={{ label: t('Обновить страницу'), run: () => window.location.reload() }}
            onClose={() => release.set({ isNewReady: false })}
          />
        )
      )}
    </Suspense>
  );
}
