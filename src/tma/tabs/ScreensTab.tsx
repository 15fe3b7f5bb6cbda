import { Monitor, Plus } from 'lucide-react';
import { useCallback } from 'react';
import { type ComputerRecord, computerRowTitle } from '../../computers/shared/computerRecord';
import { computerStatusBadge } from '../../computers/shared/computerStatus';
import { listComputers } from '../../computers/shared/computersApi';
import { openComputersView } from '../../computers/shared/openComputersView';
import type { TmaBridge } from '../TmaBridge';
import { useMainButton } from '../useMainButton';
import { useTmaText } from '../useTmaText';
import { Row, Section } from './Row';
import { useAsyncData } from './useAsyncData';

interface ScreensTabProps {
  bridge: TmaBridge;
  botId: string | null | undefined;
  picked: string | null;
  onPick: (computerId: string | null) => void;
  openInApp: (action: () => void) => void;
}

const canControl = ({ liveScreen, status }: ComputerRecord) =>
  liveScreen && (status === 'online' || status === 'takeover');

export function ScreensTab({ bridge, botId, picked, onPick, openInApp }: ScreensTabProps) {
  const getText = useTmaText();
  const load = useCallback(() => listComputers(botId ?? undefined), [botId]);
  const { value, hasFailed, reload } = useAsyncData(load);
  const computers = value?.computers ?? [];
  const computer = computers.find(({ computerId }) => computerId === picked);

  const view = computer && canControl(computer) ? 'live' : 'where';
  const action = getText(view === 'live' ? 'Перехватить управление' : 'Открыть экран');
  useMainButton(bridge, computer ? action : null, () => {
    bridge.haptic('medium');
    openInApp(() => openComputersView(view, computer?.computerId));
  });

  return (
    <Section title={getText('Компьютеры')} onRefresh={reload} data-tma73-computers="">
      <p className="tma73-hint">
        {getText('Live Screen: смотреть, тапать, «Перехватить / Вернуть», «Пауза».')}
      </p>
      {hasFailed && (
        <p className="tma73-empty" role="alert">
          {getText('Нет связи. Проверьте интернет и попробуйте ещё раз.')}
        </p>
      )}
      {value && !hasFailed && computers.length === 0 && (
        <p className="tma73-empty">{getText('Компьютеров пока нет')}</p>
      )}
      {computers.length > 0 && (
        <div className="tma73-list">
          {computers.map((one) => {
            const { text, tone } = computerStatusBadge(one);
            const { computerId: id } = one;
            return (
              <Row
                key={id}
                icon={Monitor}
                title={computerRowTitle(one)}
                small={<span data-tone={tone}>{text}</span>}
                hasChevron
                isSelected={id === picked}
                data-tma73-computer={id}
                onClick={() => {
                  bridge.haptic('selection');
                  onPick(id === picked ? null : id);
                }}
              />
            );
          })}
        </div>
      )}
      <button
        type="button"
        className="tma73-button"
        data-tma73-connect-computer=""
        onClick={() => openInApp(() => openComputersView('where'))}
      >
        <Plus aria-hidden />
        {getText('Подключить компьютер')}
      </button>
    </Section>
  );
}
