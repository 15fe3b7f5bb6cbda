/*
 * Shows a Mermaid diagram as an image, with a switch to its source code. The drawing comes from a
 * hook as SVG text, and until it arrives the diagram tab shows a status note. The text is then
 * turned into a data address that serves both the image and the lightbox, while the download
 * button uses the SVG itself. If drawing fails, a note and the code replace the whole view,
 * including the tabs.
 */
import { Download, Maximize2 } from 'lucide-react';
import { type CSSProperties, memo, useContext, useState } from 'react';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { mediaMatches } from '../../shell/device/probe';
import { OpenInCanvasButton } from '../canvas/OpenInCanvasButton';
import { CanvasAvailableContext } from '../chatContexts';
import { CodeBlock } from '../code/CodeBlock';
import { downloadText } from '../code/downloadText';
import { mermaidFileName } from './mermaid/mermaidFileName';
import { useDiagram } from './mermaid/useDiagram';
import './MermaidView.css';

type Tab = 'diagram' | 'code';
/**
 * These Russian texts are passed to the translation function when the buttons are rendered, so
 * they must match its entries.
 */
const tabNames: Record<Tab, string> = { diagram: 'Диаграмма', code: 'Код' };

/**
 * Because of memo, a parent that renders again with the same code does not render the diagram
 * again.
 */
export const MermaidView = memo(function MermaidView({ code }: { code: string }) {
  const { t } = useI18n();
  const { svg, hasFailed } = useDiagram(code);
  const [tab, setTab] = useState<Tab>('diagram');
  const hasImageViewer = useContext(CanvasAvailableContext);

  // This early return must stay below all hooks, because React requires the same hooks in the same
  // order on each rendering.
  if (hasFailed) {
    return (
      <div className="mermaid-seq65" data-mermaid-seq65="error">
        <p className="mermaid-seq65__note" role="note">
          {t('Не получилось нарисовать диаграмму — показываю код')}
        </p>
        <CodeBlock code={code} lang="mermaid" />
      </div>
    );
  }

  const name = t('Диаграмма Mermaid');
  // Reads the size from the start of the SVG text: width="20" height="10" gives "20" and "10".
  // Without a drawing, or with a size such as "20.5", nothing matches. Both values are then
  // undefined, the image gets no size attributes, and the style falls back to 0px.
  const [, width, height] = /^<svg width="(\d+)" height="(\d+)"/.exec(svg ?? '') ?? [];
  // Encoding is necessary because a character such as "#" would end the data of the address. As an
  // image, the SVG also keeps its styles and ids apart from those of the page.
  const imageUrl = svg && `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`;
  // Does nothing while there is no drawing. The lightbox expects a list, so the single image is
  // sent as a list of one with index 0.
  const openImageViewer = () =>
    imageUrl &&
    emitPageEvent('tolva:lightbox-seq62', { shots: [{ src: imageUrl, alt: name }], index: 0 });
  // The style passes the number of code lines to the stylesheet. A source with one line break
  // gives 2.
  return (
    <div
      className="mermaid-seq65"
      data-mermaid-seq65={svg ? 'ready' : 'loading'}
      style={{ '--lines': code.split('\n').length } as CSSProperties}
    >
      <div className="mermaid-seq65__bar">
        {/* biome-ignore lint/a11y/useSemanticElements: a `fieldset` is for form fields, and these buttons switch the view */}
        <div className="mermaid-seq65__tabs" role="group" aria-label={name}>
          {(['diagram', 'code'] as const).map((each) => (
            <button
              key={each}
              type="button"
              aria-pressed={tab === each}
              data-mermaid-view-seq65={each}
              onClick={() => setTab(each)}
            >
              {t(tabNames[each])}
            </button>
          ))}
        </div>
        <OpenInCanvasButton
          kind="mermaid"
          code={code}
          compact={mediaMatches('(max-width: 430px)')}
        />
        {svg && (
          <>
            {hasImageViewer && (
              <button
                type="button"
                className="msg-r17c__btn"
                data-mermaid-lightbox-seq65
                title={t('Открыть крупно')}
                aria-label={t('Открыть крупно')}
                onClick={openImageViewer}
              >
                <Maximize2 size={15} />
              </button>
            )}
            <button
              type="button"
              className="msg-r17c__btn"
              data-mermaid-svg-seq65
              title={t('Скачать SVG')}
              aria-label={t('Скачать SVG')}
              onClick={() => downloadText(mermaidFileName(code), svg, 'image/svg+xml')}
            >
              <Download size={15} />
            </button>
          </>
        )}
      </div>
      {tab === 'code' ? (
        <CodeBlock code={code} lang="mermaid" />
      ) : (
        <div
          className="mermaid-seq65__view scroll-fade"
          // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling diagram must be reachable by keyboard
          tabIndex={0}
        >
          {imageUrl ? (
            <img
              src={imageUrl}
              alt={name}
              width={width}
              height={height}
              style={{ '--width': `${width ?? 0}px` } as CSSProperties}
              data-mermaid-img-seq65
            />
          ) : (
            <p className="mermaid-seq65__note" role="status">
              {t('Рисую диаграмму…')}
            </p>
          )}
        </div>
      )}
    </div>
  );
});
