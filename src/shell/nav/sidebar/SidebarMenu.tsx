import { Ellipsis } from 'lucide-react';
import { Suspense, useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../engineState/types';
import { lazyNamed } from '../../kit/lazyNamed';
import type { SidebarMenuWays } from './SidebarMenuEntries';
import { slots } from './slots';
import './SidebarMenu.css';

const SidebarMenuEntries = lazyNamed(() => import('./SidebarMenuEntries'), 'SidebarMenuEntries');

interface SidebarMenuProps extends SidebarMenuWays {
  engine: EngineState;
  updateAvailable: boolean;
  updateSeverity?: string;
}

/** Everything of the sidebar that is not used every minute. */
export function SidebarMenu({
  engine,
  updateAvailable,
  updateSeverity,
  ...ways
}: SidebarMenuProps) {
  const { t } = useI18n();
  const [isOpen, setIsOpen] = useState(false);
  const trigger = useRef<HTMLButtonElement>(null);
  const helpHost = useRef<HTMLSpanElement>(null);

  const isCritical = updateSeverity !== 'routine';
  const updateDot = updateAvailable && (
    <span
      className={isCritical ? 'r18-sb__updot is-critical' : 'r18-sb__updot'}
      role="img"
      aria-label={t('Есть обновление')}
    />
  );
  const openHelp = () => helpHost.current?.querySelector<HTMLElement>('.help-trigger')?.click();

  return (
    <>
      {slots.HelpMenu && (
        <span ref={helpHost} className="r18-sb__helphost">
          <Suspense fallback={null}>
            <slots.HelpMenu engine={engine} />
          </Suspense>
        </span>
      )}
      <div className="r18-sb__morewrap">
        <button
          ref={trigger}
          type="button"
          className="r18-sb__icon"
          data-r18-sb-more=""
          aria-label={t('mv4.more')}
          title={t('mv4.more')}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          <Ellipsis aria-hidden="true" />
          {updateDot}
        </button>
        {isOpen && (
          <Suspense fallback={null}>
            <SidebarMenuEntries
              {...ways}
              trigger={trigger}
              updateDot={updateDot}
              onHelp={slots.HelpMenu && openHelp}
              onClose={() => setIsOpen(false)}
            />
          </Suspense>
        )}
      </div>
    </>
  );
}
