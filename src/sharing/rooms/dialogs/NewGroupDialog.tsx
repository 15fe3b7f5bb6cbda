/*
 * Collects a name, a preset and a spending cap, and creates a room from them. The inputs are local
 * state until the form is submitted. Then the request is sent, the new room goes into the shared
 * store, the parent is told, and the room is opened.
 */
import { useState } from 'react';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { RoomPreset } from '../../../engine/records/roomTypes';
import { DEFAULT_ROOM_BUDGET_USD } from '../../../engine/roomLimits';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { ModalLayer } from '../../../shell/kit/ModalLayer';
import { TextField } from '../../../shell/kit/TextField';
import { showToast } from '../../../shell/kit/ToastHost';
import { openRoom, upsertRoom } from '../roomsStore';
import { useRoomAction } from '../useRoomAction';
import { CapSlider } from './CapSlider';
import { RoomPresetPicker } from './RoomPresetPicker';
import './dialogs.css';

interface NewGroupDialogProps {
  onClose: () => void;
  onCreated: () => void;
}

/**
 * The submit button sits in the footer, outside the form, and is tied to it by the form's id. A
 * click and the Enter key therefore both go through onSubmit.
 */
export function NewGroupDialog({ onClose, onCreated }: NewGroupDialogProps) {
  const { t } = useI18n();
  const [name, setName] = useState('');
  const [preset, setPreset] = useState<RoomPreset>('team');
  const [capUsd, setCapUsd] = useState(DEFAULT_ROOM_BUDGET_USD);
  const { isBusy, run } = useRoomAction();
  // The family preset has no cap. The chosen amount stays in capUsd meanwhile, so switching to
  // family and back brings the slider back where it was.
  const hasCap = preset !== 'family';

  const create = () =>
    run(async () => {
      // A name of spaces only counts as empty, and the placeholder text then becomes the real
      // title.
      const title = name.trim() || t('r20a.ng_name_ph');
      const room = await RoomsApi.create({ title, preset, capUsd: hasCap ? capUsd : null });
      // Without a room in the response the dialog stays open with its input, and nothing is
      // stored.
      if (!room) return;
      // The room has to be in the store before openRoom refers to it by id.
      upsertRoom(room);
      showToast(t('r20a.ng_created'));
      onCreated();
      openRoom(room.id);
    });
  return (
    <ModalLayer
      title={t('r20a.ng_title')}
      onClose={onClose}
      testId="new-group"
      footer={
        <Button type="submit" form="r20a-new-group" variant="primary" disabled={isBusy}>
          {t('r20a.ng_create')}
        </Button>
      }
    >
      <form
        id="r20a-new-group"
        className="r20a-form"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          void create();
        }}
      >
        <p className="r20a-note">
          {t(
            'Здесь друзья или коллеги говорят вместе с ботами. Пригласить их можно сразу после создания.',
          )}{' '}
          {t('За ответы ботов по умолчанию платите вы.')}
        </p>
        <TextField
          label={t('r20a.room_name')}
          placeholder={t('r20a.ng_name_ph')}
          maxLength={120}
          value={name}
          data-r20a-autofocus=""
          onChange={(event) => setName(event.target.value)}
        />
        <RoomPresetPicker value={preset} onChange={setPreset} />
        {/* Reserves the space of the slider while it is hidden, so that the buttons below do not move. */}
        <div className="r20a-limit">
          <div style={{ visibility: hasCap ? undefined : 'hidden' }}>
            <CapSlider value={capUsd} onChange={setCapUsd} />
          </div>
          {!hasCap && <p className="r20a-note">{t('Лимита нет, его можно поставить позже.')}</p>}
        </div>
      </form>
    </ModalLayer>
  );
}
