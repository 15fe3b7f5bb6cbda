/*
 * Provides the choice between desktop and phone width for the preview, as a hook that keeps the
 * value and a radio group that changes it. The group holds no state: it reports a choice through
 * `onChange`, and the owner of the hook passes the new value back.
 */
import { Monitor, Smartphone } from 'lucide-react';
import { useId, useState } from 'react';
import { tabStorage } from '../../../engine/deviceStorage';
import { useI18n } from '../../../i18n/I18nProvider';
import '../../../shell/kit/Segmented.css';

type PreviewWidth = 'desktop' | 'mobile';

const KEY = 'tolva.canvas.width.seq77';

/** The width of the preview, stored for the browser tab. */
export function usePreviewWidth(): [PreviewWidth, (width: PreviewWidth) => void] {
  // Read once on mount. Anything other than `mobile`, including a missing entry, counts as
  // `desktop`.
  const [width, setWidth] = useState<PreviewWidth>(() =>
    tabStorage.read(KEY) === 'mobile' ? 'mobile' : 'desktop',
  );
  // Updates the state for this render tree and the storage for the next mount.
  const change = (next: PreviewWidth) => {
    setWidth(next);
    tabStorage.write(KEY, next);
  };
  return [width, change];
}

interface PreviewWidthSwitchProps {
  value: PreviewWidth;
  onChange: (value: PreviewWidth) => void;
}

export function PreviewWidthSwitch({ value, onChange }: PreviewWidthSwitchProps) {
  const { t } = useI18n();
  // Radio buttons with the same name exclude each other, so a generated name keeps two switches on
  // one page independent.
  const name = useId();
  // The visible label can be as short as `375`, so the hint also serves as the accessible name.
  const choices = [
    { width: 'desktop', Icon: Monitor, label: t('Компьютер'), hint: t('Компьютер') },
    { width: 'mobile', Icon: Smartphone, label: '375', hint: t('Телефон · 375 px') },
  ] as const;
  return (
    <div
      className="canvas-seq77__seg segmented"
      role="radiogroup"
      aria-label={t('Ширина превью')}
      data-canvas-width-seq77={value}
    >
      {choices.map(({ width, Icon, label, hint }) => (
        <label key={width} className="segmented__option" title={hint}>
          <input
            type="radio"
            name={name}
            aria-label={hint}
            data-canvas-widthbtn-seq77={width}
            checked={width === value}
            onChange={() => onChange(width)}
          />
          <Icon aria-hidden />
          <span>{label}</span>
        </label>
      ))}
    </div>
  );
}
