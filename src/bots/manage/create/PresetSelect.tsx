/*
 * Lets the user choose a starting preset from those in the workspace store, with an empty choice
 * first, and shows the description of the chosen one as a hint. The parent holds the value; a
 * change of it scrolls the field into view.
 */
import { useEffect, useRef } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { SelectField } from '../../../shell/kit/SelectField';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { OptionalLabel } from './OptionalLabel';

interface PresetSelectProps {
  value: string;
  onChange: (presetId: string) => void;
}

export function PresetSelect({ value, onChange }: PresetSelectProps) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  const presets = useStore(workspaceStore, (state) => state.presets);
  const error = useStore(workspaceStore, (state) => state.presetsError);
  // Undefined if no preset has this id, and the field then gets no hint.
  const preset = presets.find(({ id }) => id === value);
  const container = useRef<HTMLDivElement>(null);
  // Starts with the first value, so the effect returns early after mounting and does not scroll.
  const lastValue = useRef(value);
  // The description of the selected preset may be outside the visible area. The form itself opens
  // at its top.
  useEffect(() => {
    if (value === lastValue.current) return;
    lastValue.current = value;
    // The method itself is called optionally because DOMs such as jsdom do not implement it.
    container.current?.scrollIntoView?.({ block: 'nearest' });
  }, [value]);
  return (
    <div ref={container} className="preset-select">
      <SelectField
        label={<OptionalLabel>{t('Стартовый пресет')}</OptionalLabel>}
        hint={preset?.description}
        error={error}
        value={value}
        options={[
          ['', t('Пустой ассистент')],
          ...presets.map(
            ({ id, name, title }) => [id, title ? `${name} · ${title}` : name] as const,
          ),
        ]}
        onChange={onChange}
      />
    </div>
  );
}
