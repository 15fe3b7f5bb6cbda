/*
 * Shows the "more" button of the sidebar, its popup menu and the host of the help screen. Whether
 * the menu is open and whether help is wanted are separate states, because the entries are
 * unmounted when the menu closes while the help screen has to stay. The entries get setters as
 * callbacks, and also the button's ref and the update dot.
 */
import { Ellipsis } from 'lucide-react';
import { Suspense, useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { lazyNamed } from '../../kit/lazyNamed';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';

const SidebarMenuEntries = lazyNamed(() => import('./SidebarMenuEntries'), 'SidebarMenuEntries');

/**
 * Defined outside the component, so that each render passes the same array to Screen.
 */
const helpEvents = ['tolva:open-shortcuts'] as const;

/** The menu with the less frequently used entries of the sidebar. */
export function SidebarMenu() {
  const { t } = useI18n();
  const { reports } = useWorkspace();
  // Without a report of updates this is null, and no dot is shown.
  const update = useStore(reports, (state) => state.updates?.status ?? null);
  const [isOpen, setIsOpen] = useState(false);
  const trigger = useRef<HTMLButtonElement>(null);
  const [isHelpWanted, setIsHelpWanted] = useState(false);

  // One element serves both the button and the updates entry. A severity other than 'routine' adds
  // is-critical. If there is no update, the value is false, null or undefined, which React renders
  // as nothing.
  const updateDot = update?.updateAvailable && (
    <span
      className={update.severity === 'routine' ? 'r18-sb__updot' : 'r18-sb__updot is-critical'}
      role="img"
      aria-label={t('Есть обновление')}
    />
  );

  return (
    <>
      <span className="r18-sb__helphost">
        <Screen
          name="HelpMenu"
          as="background"
          opensOn={helpEvents}
          props={{ isWanted: isHelpWanted, onClose: () => setIsHelpWanted(false) }}
        />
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
              onHelp={() => setIsHelpWanted(true)}
              onClose={() => setIsOpen(false)}
            />
          </Suspense>
        )}
      </div>
    </>
  );
}
