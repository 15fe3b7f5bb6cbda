/*
 * Draws the zoom buttons, the level label and, on request, the layout toggles. It keeps no state:
 * the level comes in as a prop, clicks go out through callbacks, and the new level returns with
 * the next render.
 */
import { Monitor, Smartphone, ZoomIn, ZoomOut } from 'lucide-react';
import type { SyntheticEvent } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import type { ViewportSwitch } from './useViewportSwitch';
import { isMaxZoom, isZoomed, zoomLabel } from './zoom';
import './ZoomToolbar.css';

interface ZoomToolbarProps {
  zoom: number;
  onIn: () => void;
  onOut: () => void;
  /**
   * Called by a click on the level label, which stays enabled even at normal zoom.
   */
  onReset: () => void;
  compact?: boolean;
  /**
   * Written to a data attribute of the toolbar, next to the level with two decimals, such as
   * `2.00`.
   */
  testId?: string;
  /** Adds buttons for the phone and desktop layouts of the page. */
  viewport?: Pick<ViewportSwitch, 'mode' | 'change' | 'busy' | 'note'>;
}

/** The toolbar may be above the picture, and its events must not reach the page. */
const stopPropagation = (event: SyntheticEvent) => event.stopPropagation();

/**
 * `fill` has no button of its own: clicking the layout that is already active returns to it. From
 * `phone`, a click on the phone button requests `fill`, and one on the desktop button requests
 * `desktop`. The labels are translated while rendering, so a change of language needs no new list.
 */
const layouts = [
  { mode: 'phone', label: 'Мобильный вид', icon: Smartphone },
  { mode: 'desktop', label: 'Вид для компьютера', icon: Monitor },
] as const;

/**
 * Zooming out is disabled at normal zoom and zooming in at the maximum, so the callbacks need not
 * expect clicks beyond either end. Without `viewport`, the separator, the layout buttons and the
 * note are all left out.
 */
export function ZoomToolbar({
  zoom,
  onIn,
  onOut,
  onReset,
  compact = false,
  testId = '',
  viewport,
}: ZoomToolbarProps) {
  const { t } = useI18n();
  const size = compact ? 15 : 16;
  // Shown as the button text and repeated in its accessible name, because `aria-label` replaces
  // the text for screen readers.
  const label = zoomLabel(zoom);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the handler only keeps clicks from the screen below the toolbar
    <div
      className={compact ? 'seq61-zoom seq61-zoom--compact' : 'seq61-zoom'}
      role="toolbar"
      aria-label={t('Масштаб экрана')}
      data-seq61-zoom={testId}
      data-seq61-zoom-level={zoom.toFixed(2)}
      onPointerDown={stopPropagation}
      onPointerMove={stopPropagation}
      onPointerUp={stopPropagation}
      onClick={stopPropagation}
    >
      <IconButton
        data-seq61-zoom-out=""
        label={t('Уменьшить · seq61')}
        disabled={!isZoomed(zoom)}
        onClick={onOut}
      >
        <ZoomOut size={size} aria-hidden="true" />
      </IconButton>
      <button
        type="button"
        className="seq61-zoom__level"
        data-seq61-zoom-reset=""
        title={t('Сбросить масштаб')}
        aria-label={`${t('Сбросить масштаб')} · ${label}`}
        onClick={onReset}
      >
        {label}
      </button>
      <IconButton
        data-seq61-zoom-in=""
        label={t('Увеличить · seq61')}
        disabled={isMaxZoom(zoom)}
        onClick={onIn}
      >
        <ZoomIn size={size} aria-hidden="true" />
      </IconButton>
      {viewport && (
        <>
          <span className="seq61-zoom__line" aria-hidden="true" />
          {layouts.map(({ mode, label: name, icon: Icon }) => (
            <IconButton
              key={mode}
              data-seq61-viewport={mode}
              label={t(name)}
              aria-pressed={viewport.mode === mode}
              disabled={viewport.busy}
              onClick={() => viewport.change(viewport.mode === mode ? 'fill' : mode)}
            >
              <Icon size={size} aria-hidden="true" />
            </IconButton>
          ))}
          {viewport.note && (
            <span className="seq61-zoom__note" role="status" data-seq61-viewport-note="">
              {viewport.note}
            </span>
          )}
        </>
      )}
    </div>
  );
}
