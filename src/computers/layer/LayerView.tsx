import { Suspense } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { RevealWhenLoaded } from '../../shell/kit/RevealWhenLoaded';
import { Skeleton } from '../../shell/kit/Skeleton';
import { Screen } from '../../shell/screens/Screen';
import type { ComputerRecord } from '../core/records';
import type { Entry, ViewName } from './entries';

// With it comes the library that draws a remote desktop, larger than the rest of the layer.
const ComputerScreenView = lazyNamed(
  () => import('../live/ComputerScreenView'),
  'ComputerScreenView',
);

interface LayerViewProps {
  entry: Entry;
  computer: ComputerRecord | undefined;
  isLoaded: boolean;
  botId: string | undefined;
  threadId: string | undefined;
  /** Opens a view over this one. */
  push: (entry: Entry) => void;
  show: (view: ViewName, computer: ComputerRecord, files?: boolean) => void;
  /** Leaves this view for the one below it. */
  leave: () => void;
  /** Ends what was done here; where no view lies below, the places follow. */
  finish: () => void;
  close: () => void;
}

/** The view on top of the layer. Those of other parts of the product come when they exist. */
export function LayerView({ entry, computer, isLoaded, botId, threadId, ...ways }: LayerViewProps) {
  const { t } = useI18n();
  const { push, show, leave, finish, close } = ways;
  const showLive = (shown: ComputerRecord) => show('live', shown);
  const { view } = entry;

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
  if (!computer && !isLoaded) return <Skeleton label={t('Загружаем…')} />;
  if (view === 'package') {
    const props = {
      computer: computer ?? null,
      onOpenScreen: showLive,
      onOpenFiles: (shown: ComputerRecord) => show('manage', shown, true),
      onSkip: leave,
    };
    return <Screen key={computer?.computerId} name="PackageView" props={props} />;
  }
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
