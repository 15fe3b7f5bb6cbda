/*
 * Draws one of the user's servers as a radio row that shows whether it is selected, busy or
 * refused. The row reads its state from the places and from the running choice, and a press hands
 * the whole server to the choice, which saves it.
 */
import { Server } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { ChosenMark } from '../../shell/kit/ChosenMark';
import { Row } from '../../shell/kit/Row';
import { Spinner } from '../../shell/kit/Spinner';
import type { ServerLine } from '../../shell/screens/neighbours';
import type { Places } from './findPlaces';
import type { SurfaceChoice } from './useSurfaceChoice';

interface ServerOptionProps {
  places: Places;
  choice: SurfaceChoice;
  server: ServerLine;
}

/** Each server is a place of its own: a press says which one is meant. */
export function ServerOption({ server, places, choice }: ServerOptionProps) {
  const { t } = useI18n();
  // Several servers share the place 'cloud', so the id decides as well: with computer 'a' in the
  // row, server 'a' is checked and server 'b' is not.
  const isCurrent = places.current === 'cloud' && places.row?.computerId === server.id;
  const refusal = places.refusals.server;
  // The key carries the server id, so the spinner shows on this row alone, while any running
  // choice disables it.
  const isSaving = choice.running === `surface:${server.id}`;
  const isBusy = choice.running !== null;
  return (
    <Row
      className="surface-option"
      data-surface-option="cloud"
      isLong
      isSelected={isCurrent}
      press={{
        role: 'radio',
        'aria-checked': isCurrent,
        'aria-current': undefined,
        disabled: isBusy || isCurrent || !server.canWork || refusal !== null,
        onClick: () => void choice.chooseServer(server),
      }}
      mark={<Server aria-hidden="true" />}
      title={<strong>{server.title}</strong>}
      aside={<small>{server.text}</small>}
      note={t('Файлы и команды на вашем сервере, по SSH')}
      facts={refusal}
      end={isSaving ? <Spinner /> : <ChosenMark isOn={isCurrent} />}
    />
  );
}
