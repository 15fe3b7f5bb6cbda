import { LayoutTemplate, Wrench } from 'lucide-react';
import { useEffect, useId, useLayoutEffect, useMemo, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { walkTabs } from '../../shell/kit/walkTabs';
import { CanvasDialog } from './CanvasDialog';
import { createLibraryView, type LibraryTab } from './libraryView';
import { TemplateList } from './TemplateList';
import { ToolList } from './ToolList';
import './library.css';

export { lastJsonBlock } from './toolData';

interface LibraryPanelProps {
  onClose: () => void;
  initialTab?: string;
  /** The newest data of the open thread. */
  threadJson: string | null;
  accountId: string | null;
}

const tabs = [
  { tab: 'tools', label: 'Мои инструменты', Icon: Wrench },
  { tab: 'templates', label: 'Шаблоны', Icon: LayoutTemplate },
] as const;

/** The apps that the user keeps, and templates to begin with. */
export function LibraryPanelSeq78(props: LibraryPanelProps) {
  const { onClose, initialTab, threadJson, accountId } = props;
  const { t } = useI18n();
  const panelId = useId();
  const latest = useRef({ threadJson, onClose });
  useLayoutEffect(() => {
    latest.current = { threadJson, onClose };
  });
  const firstTab: LibraryTab = initialTab === 'templates' ? 'templates' : 'tools';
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

  useEffect(() => {
    if (!note) return;
    const timer = window.setTimeout(() => view.set({ note: null }), 3500);
    return () => window.clearTimeout(timer);
  }, [note, view]);

  return (
    <CanvasDialog
      label={t('Мои инструменты')}
      mark="data-library"
      first="[aria-selected=true]"
      isWide
      onClose={onClose}
      head={
        <div
          className="canvas-seq78__tabs"
          role="tablist"
          aria-label={t('Мои инструменты')}
          onKeyDown={walkTabs}
        >
          {tabs.map(({ tab, label, Icon }) => (
            <button
              key={tab}
              type="button"
              role="tab"
              id={`${panelId}${tab}`}
              aria-selected={tab === shown}
              aria-controls={panelId}
              tabIndex={tab === shown ? 0 : -1}
              onClick={() => view.set({ tab })}
              data-library-tab-seq78={tab}
            >
              <Icon aria-hidden />
              {t(label)}
            </button>
          ))}
        </div>
      }
    >
      <div
        id={panelId}
        className="canvas-seq78__lib"
        role="tabpanel"
        aria-labelledby={`${panelId}${shown}`}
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
