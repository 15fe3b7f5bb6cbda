/*
 * Chooses the component for the top entry of the layer and turns its callbacks into moves between
 * views. The order of the checks matters: first come the views that need no computer, then the
 * wait for the list, then the view that accepts a missing computer, and last those that can't do
 * without one. By the final switch, both the computer and the three remaining view names are
 * certain.
 */
import { Suspense } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { RevealWhenLoaded } from '../../shell/kit/RevealWhenLoaded';
import { Skeleton } from '../../shell/kit/Skeleton';
import { Screen } from '../../shell/screens/Screen';
import type { ComputerRecord } from '../shared/computerRecord';
import type { LayerEntry, ViewName } from './layerEntry';

// Loaded separately, because the library for remote screens (VNC) is larger than the rest of the
// layer.
const ComputerScreenView = lazyNamed(
  () => import('../live/ComputerScreenView'),
  'ComputerScreenView',
);

interface LayerViewProps {
  entry: LayerEntry;
  computer: ComputerRecord | undefined;
  isLoaded: boolean;
  botId: string | undefined;
  threadId: string | undefined;
  /** Opens another view on top of the current one. */
  push: (entry: LayerEntry) => void;
  show: (view: ViewName, computer: ComputerRecord, files?: boolean) => void;
  /** Returns to the previous view, or closes the layer. */
  goBack: () => void;
  /**
   * Returns to the previous view. If there is none, opens the view that shows where the bot
   * works.
   */
  finish: () => void;
  close: () => void;
}

/** The top view of the layer. */
export function LayerView({
  entry,
  computer,
  isLoaded,
  botId,
  threadId,
  ...callbacks
}: LayerViewProps) {
  const { t } = useI18n();
  const { push, show, goBack, finish, close } = callbacks;
  // Passes no handover id, so only an entry that came with one, from a link or an event, hands it
  // to the live screen.
  const showLive = (shown: ComputerRecord) => show('live', shown);
  const { view } = entry;

  // Has to come before the wait for the list: the list is not requested for this view or for
  // "vps", so `isLoaded` could stay false.
  if (view === 'where') {
    const props = {
      botId,
      threadId,
      onVps: () => push({ view: 'vps' }),
      onScreen: showLive,
      onAudit: (shown: ComputerRecord) => show('audit', shown),
      onManage: (shown: ComputerRecord) => show('manage', shown),
      onClose: close,
    };
    return (
      <RevealWhenLoaded>
        <Screen name="WhereBotWorksPanel" props={props} />
      </RevealWhenLoaded>
    );
  }
  if (view === 'vps') {
    const onPackage = (shown: ComputerRecord) => show('package', shown);
    return (
      <RevealWhenLoaded>
        <Screen name="ByoVpsSetup" props={{ onDone: finish, onPackage }} />
      </RevealWhenLoaded>
    );
  }
  // A computer passed on by the previous view skips the skeleton, even if the list is still
  // loading.
  if (!computer && !isLoaded) return <Skeleton label={t('Загружаем…')} />;
  if (view === 'package') {
    const props = {
      computer: computer ?? null,
      onOpenScreen: showLive,
      // The third argument becomes `files` in the new entry, which the management view gets as
      // `startWithFiles`.
      onOpenFiles: (shown: ComputerRecord) => show('manage', shown, true),
      onSkip: goBack,
    };
    // The key mounts the view afresh for another computer, so no state carries over from the
    // previous one.
    return <Screen key={computer?.computerId} name="PackageView" props={props} />;
  }
  // Reached only after loading has ended, which includes a failed request, since that yields an
  // empty list.
  if (!computer) {
    return (
      <p className="t21-missing" data-seq66-missing="">
        {t('Этот компьютер не найден в твоём аккаунте. Открой ссылку из своего чата.')}
      </p>
    );
  }
  switch (view) {
    case 'manage': {
      const props = {
        computer,
        startWithFiles: entry.files === true,
        onOpenScreen: () => showLive(computer),
        onOpenPackage: () => show('package', computer),
        onAudit: () => show('audit', computer),
      };
      return <Screen key={computer.computerId} name="ComputerPanel" props={props} />;
    }
    case 'audit':
      return <Screen name="ComputerAuditLog" props={{ computer }} />;
    case 'live':
      return (
        <Suspense fallback={<Skeleton label={t('Загружаем…')} />}>
          <ComputerScreenView
            key={computer.computerId}
            computer={computer}
            handoverId={entry.handoverId}
            onAudit={() => show('audit', computer)}
            onClose={close}
          />
        </Suspense>
      );
  }
}
