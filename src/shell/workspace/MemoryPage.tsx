/*
 * Shows the memory panel, and below it the former overview in a section that starts closed.
 */
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Screen } from '../screens/Screen';
import './MemoryPage.css';

export function MemoryPage() {
  const { t } = useI18n();
  // Follows the details element, which opens and closes by itself. The overview is mounted only
  // while the section is open, so a closed one costs no work.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <div className="mem590-pad-r14" data-mem590-pad-r14="">
      <Screen name="MemoryPanel" />
      <details className="mem590-legacy" onToggle={(event) => setIsOpen(event.currentTarget.open)}>
        <summary>{t('Обзор памяти (прежний вид)')}</summary>
        {isOpen && <Screen name="MemoryOverview" />}
      </details>
    </div>
  );
}
