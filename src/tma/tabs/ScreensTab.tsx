import { Monitor, Plus } from 'lucide-react';
import { useCallback } from 'react';
import { listComputers } from '../../computers/core/api';
import { openComputersView } from '../../computers/core/openComputersView';
import { type ComputerRecord, computerRowTitle } from '../../computers/core/records';
import { computerStatusBadge } from '../../computers/core/status';
import type { TmaBridge } from '../bridge';
import { useTmaText } from '../phrases';
import { useMainButton } from '../useMainButton';
import { Row, Section } from './Row';
import { useLoaded } from './useLoaded';

interface ScreensTabProps {
  bridge: TmaBridge;
  botId: string | null | undefined;
  picked: string | null;
  onPick: (computerId: string | null) => void;
  openInApp: (action: () => void) => void;
}

const canTakeOver = ({ liveScreen, status }: ComputerRecord) =>
  liveScreen && (status === 'online' || status === 'takeover');

export function ScreensTab({ bridge, botId, picked, onPick, openInApp }: ScreensTabProps) {
  const say = useTmaText();
  const load = useCallback(() => listComputers(botId ?? undefined), [botId]);
  const { value, hasFailed, reload } = useLoaded(load);
  const computers = value?.computers ?? [];
  const computer = computers.find(({ computerId }) => computerId === picked);

  const view = computer && canTakeOver(computer) ? 'live' : 'where';
  const action = say(view === 'live' ? 'Перехватить управление' : 'Открыть экран');
  useMainButton(bridge, computer ? action : null, () => {
    bridge.haptic('medium');
    openInApp(() => openComputersView(view, computer?.computerId));
  });

  return (
    <Section title={say('Компьютеры')} onRefresh={reload} data-tma73-computers="">
      <p className="tma73-hint">
        {say('Live Screen: смотреть, тапать, «Перехватить / Вернуть», «Пауза».')}
      </p>
      {hasFailed && (
        <p className="tma73-empty" role="alert">
          {say('Нет связи. Проверьте интернет и попробуйте ещё раз.')}
        </p>
      )}
      {value && !hasFailed && computers.length === 0 && (
        <p className="tma73-empty">{say('Компьютеров пока нет')}</p>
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
                isWay
                isPicked={id === picked}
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
        {say('Подключить компьютер')}
      </button>
    </Section>
  );
}
