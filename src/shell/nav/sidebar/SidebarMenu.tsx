import { Ellipsis } from 'lucide-react';
import { Suspense, useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { lazyNamed } from '../../kit/lazyNamed';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';

const SidebarMenuEntries = lazyNamed(() => import('./SidebarMenuEntries'), 'SidebarMenuEntries');

const helpEvents = ['tolva:open-shortcuts'] as const;

/** Everything of the sidebar that is not used every minute. */
export function SidebarMenu() {
  const { t } = useI18n();
  const { reports } = useWorkspace();
  const update = useStore(reports, (state) => state.updates?.status ?? null);
  const [isOpen, setIsOpen] = useState(false);
  const trigger = useRef<HTMLButtonElement>(null);
  const helpHost = useRef<HTMLSpanElement>(null);

  const updateDot = update?.updateAvailable && (
    <span
      className={update.severity === 'routine' ? 'r18-sb__updot' : 'r18-sb__updot is-critical'}
      role="img"
      aria-label={t('Есть обновление')}
    />
  );
  const openHelp = () => helpHost.current?.querySelector<HTMLElement>('.help-trigger')?.click();

  return (
    <>
      <span ref={helpHost} className="r18-sb__helphost">
        <Screen name="HelpMenu" as="background" opensOn={helpEvents} />
      </span>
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
              trigger={trigger}
              updateDot={updateDot}
              onHelp={openHelp}
              onClose={() => setIsOpen(false)}
            />
          </Suspense>
        )}
      </div>
    </>
  );
}
