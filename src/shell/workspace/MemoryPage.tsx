import { useI18n } from '../../i18n/I18nProvider';
import type { EngineState } from '../engineState/types';
import { slots } from './slots';

export function MemoryPage({ engine }: { engine: EngineState }) {
  const { t } = useI18n();
  return (
    <div className="mem590-pad-r14" data-mem590-pad-r14="">
      {slots.MemoryPanel && <slots.MemoryPanel engine={engine} />}
      {slots.MemoryOverview && (
        <details className="mem590-legacy">
          <summary>{t('Обзор памяти (прежний вид)')}</summary>
          <slots.MemoryOverview engine={engine} />
        </details>
      )}
    </div>
  );
}
