import { useEffect, useRef } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { SelectField } from '../../../shell/kit/SelectField';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { OptionalLabel } from './OptionalLabel';

interface PresetChoiceProps {
  value: string;
  onChange: (presetId: string) => void;
}

/** What a new bot knows of its work from the start. */
export function PresetChoice({ value, onChange }: PresetChoiceProps) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  const presets = useStore(workspaceStore, (state) => state.presets);
  const error = useStore(workspaceStore, (state) => state.presetsError);
  const chosen = presets.find(({ id }) => id === value);
  const place = useRef<HTMLDivElement>(null);
  // What it says of the choice may stand below the edge.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each choice says something else
  useEffect(() => {
    // Browsers begin to return a promise here, which is no clean-up.
    place.current?.scrollIntoView?.({ block: 'nearest' });
  }, [value]);
  return (
    <div ref={place} className="preset-select">
      <SelectField
        label={<OptionalLabel>{t('Стартовый пресет')}</OptionalLabel>}
        hint={chosen?.description}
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
