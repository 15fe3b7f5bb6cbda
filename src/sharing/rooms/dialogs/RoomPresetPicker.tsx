/*
 * Draws the room presets as one radio group whose state belongs to the parent: value decides which
 * radio is checked and which row has the check mark, and a click only reports the new id through
 * onChange. Until the parent passes that id back as value, the selection stays as it was.
 */
import { useId } from 'react';
import type { RoomPreset } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { SelectedCheck } from '../../../shell/kit/SelectedCheck';
import { roomPresets } from '../roomKinds';
import './RoomPresetPicker.css';

interface RoomPresetPickerProps {
  value: RoomPreset;
  onChange: (preset: RoomPreset) => void;
}

/** Selects the kind of room: family, team or client. */
export function RoomPresetPicker({ value, onChange }: RoomPresetPickerProps) {
  const { t } = useI18n();
  // The radios of one picker need a common name to exclude each other. A generated one keeps two
  // pickers on the same page from acting as a single group.
  const name = useId();
  return (
    <fieldset className="r20a-presets">
      <legend>{t('r20a.who_for')}</legend>
      {roomPresets.map(({ id, Icon, title, note }) => (
        <label key={id} className="r20a-preset" data-r20a-preset={id}>
          <input
            type="radio"
            className="visually-hidden"
            name={name}
            checked={id === value}
            onChange={() => onChange(id)}
          />
          <Icon aria-hidden="true" />
          <span>
            <strong>{t(title)}</strong>
            <small>{t(note)}</small>
          </span>
          <SelectedCheck isOn={id === value} />
        </label>
      ))}
      {/* Hidden instead of removed, so that the fields below do not move. */}
      <p className="r20a-note" style={{ visibility: value === 'client' ? 'visible' : 'hidden' }}>
        {t('r20a.client_rule')}
      </p>
    </fieldset>
  );
}
