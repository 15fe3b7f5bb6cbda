/*
 * Shows the library dialog with two tabs, one for saved tools and one for templates. A single view
 * object made by createLibraryView holds the state and the actions; the panel and the tool list
 * subscribe to it, and both lists act through it. Notices raised by either list land in that
 * state, and the panel translates, shows and clears them.
 */
import { LayoutTemplate, Wrench } from 'lucide-react';
import { useEffect, useId, useLayoutEffect, useMemo, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Tabs, tabId } from '../../shell/kit/Tabs';
import { useStore } from '../../shell/kit/useStore';
import { CanvasDialog } from './CanvasDialog';
import { createLibraryView, type LibraryTab } from './libraryView';
import { TemplateList } from './TemplateList';
import { ToolList } from './ToolList';
import './LibraryPanelSeq78.css';

export { lastJsonBlock } from './toolData';

interface LibraryPanelProps {
  onClose: () => void;
  initialTab?: string;
  /** The latest JSON block in the open thread. */
  threadJson: string | null;
  accountId: string | null;
}

/**
 * The labels are translation keys and go through t at render time, so they follow the current
 * language.
 */
const tabs = [
  { id: 'tools', label: 'Мои инструменты', Icon: Wrench },
  { id: 'templates', label: 'Шаблоны', Icon: LayoutTemplate },
] as const;

/** The dialog with the user's saved tools and the templates. */
export function LibraryPanelSeq78(props: LibraryPanelProps) {
  const { onClose, initialTab, threadJson, accountId } = props;
  const { t } = useI18n();
  const panelId = useId();
  // Carries the newest props into the long-lived view. If threadJson and onClose were dependencies
  // of the memo below, each new bot answer would replace the view and lose the search and any open
  // form.
  const latest = useRef({ threadJson, onClose });
  useLayoutEffect(() => {
    latest.current = { threadJson, onClose };
  });
  // Any value other than 'templates', also a missing one, opens the tools tab.
  const firstTab: LibraryTab = initialTab === 'templates' ? 'templates' : 'tools';
  // A change of account or initial tab builds a fresh view, which reads that account's tools and
  // starts with an empty search.
  const library = useMemo(
    () =>
      createLibraryView(firstTab, {
        accountId,
        readThreadJson: () => latest.current.threadJson,
        onClose: () => latest.current.onClose(),
      }),
    [firstTab, accountId],
  );
  const { view } = library;
  const shown = useStore(view, (state) => state.tab);
  const note = useStore(view, (state) => state.note);

  // Each notice is a new object, so a repeated text also restarts the 3.5 seconds. The cleanup
  // stops the old timer from clearing a newer notice early.
  useEffect(() => {
    if (!note) return;
    const timer = window.setTimeout(() => view.set({ note: null }), 3500);
    return () => window.clearTimeout(timer);
  }, [note, view]);

  // The status element stays mounted while it is empty, because screen readers announce changes
  // inside an existing live region more reliably than a newly inserted one.
  return (
    <CanvasDialog
      label={t('Мои инструменты')}
      attributePrefix="data-library"
      initialFocus="[aria-selected=true]"
      isWide
      onClose={onClose}
      heading={
        <Tabs
          className="canvas-seq78__tabs"
          label={t('Мои инструменты')}
          tabs={tabs.map(({ id, label, Icon }) => ({
            id,
            label: (
              <>
                <Icon aria-hidden />
                {t(label)}
              </>
            ),
          }))}
          chosen={shown}
          onChoose={(tab) => view.set({ tab })}
          panelId={panelId}
          dataAttribute="data-library-tab-seq78"
        />
      }
    >
      <div
        id={panelId}
        className="canvas-seq78__lib"
        role="tabpanel"
        aria-labelledby={tabId(panelId, shown)}
      >
        {shown === 'tools' ? (
          <ToolList library={library} />
        ) : (
          <TemplateList library={library} accountId={accountId} />
        )}
      </div>
      <div className="canvas-seq78__note" role="status" data-library-note-seq78="">
        {note && <p className="canvas-seq77__toast">{t(note.text)}</p>}
      </div>
    </CanvasDialog>
  );
}
