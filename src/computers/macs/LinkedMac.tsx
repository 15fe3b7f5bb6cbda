/*
 * Shows what bots can do with this linked Mac and lets the user change it. macWorkState reduces
 * the bridge state to one work state, which selects the text, the colours and, together with the
 * paused flag, the button. The button and the switches send their changes through the same change
 * function of ThisMac, and its running value names the action in progress. While one action runs,
 * all of these controls are disabled, and only the one that started it shows a spinner.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill, type PillTone } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { Spinner } from '../../shell/kit/Spinner';
import { Switch } from '../../shell/kit/Switch';
import type { MacBridgeState } from './macBridgeAdapter';
import { type MacWorkState, macWorkState } from './macStates';
import type { ThisMac } from './useThisMac';

/**
 * The Record type requires an entry for each work state, so a new state does not compile until it
 * has a text. The texts are translated only when shown, as t exists only inside a component.
 */
const workStateDisplay: Record<MacWorkState, { text: string; tone: PillTone; dot: string }> = {
  working: { text: 'Работает: экран и управление', tone: 'success', dot: 'online' },
  'view-only': { text: 'Работает: только просмотр', tone: 'success', dot: 'online' },
  paused: {
    text: 'На паузе — бот не видит и не трогает этот Mac',
    tone: 'warning',
    dot: 'paused',
  },
  'no-tcc': {
    text: 'Нет права macOS «Запись экрана» — откройте Системные настройки → Конфиденциальность',
    tone: 'danger',
    dot: 'offline',
  },
  offline: { text: 'Нет связи с Tolva — переподключаемся', tone: 'warning', dot: 'paused' },
  off: { text: 'Выключено — нажмите «Включить работу Mac»', tone: 'muted', dot: 'offline' },
};

interface LinkedMacProps {
  mac: ThisMac;
  state: MacBridgeState;
}

/**
 * The state of this linked Mac, with a button that stops or resumes bot access and the permission
 * switches.
 */
export function LinkedMac({ mac, state }: LinkedMacProps) {
  const { t } = useI18n();
  const workState = macWorkState(state);
  const { text, tone, dot } = workStateDisplay[workState];
  return (
    <>
      <Row
        className="mac-r17__work"
        isMultiline
        mark={<span className={`mac-r17__dot is-${dot}`} />}
        title={t(text)}
        end={<Pill tone={tone}>{state.connected ? t('В сети') : t('Не в сети')}</Pill>}
        data-mac-work-r17={workState}
        data-mac-work-status-r17={workState}
        actions={<AccessButton mac={mac} state={state} />}
      />
      <Switches mac={mac} state={state} />
    </>
  );
}

/**
 * Picks one action for the current state. A pause is checked first, so a paused Mac with both
 * permissions off offers to resume, not to turn on.
 */
function AccessButton({ mac: { running, change }, state }: LinkedMacProps) {
  const { t } = useI18n();
  const buttonProps = { size: 'sm', disabled: running !== null } as const;
  if (state.paused) {
    return (
      <Button
        {...buttonProps}
        variant="primary"
        onClick={() => change('resume', 'resume', (app) => app.resume())}
      >
        {running === 'resume' && <Spinner />}
        {t('Возобновить')}
      </Button>
    );
  }
  if (macWorkState(state) === 'off') {
    // Turning the Mac on grants control as well as viewing. The user can narrow this afterwards
    // with the view-only switch.
    const all = { viewEnabled: true, controlEnabled: true };
    return (
      <Button
        {...buttonProps}
        variant="primary"
        onClick={() => change('on', 'save', (app) => app.setPermissions(all))}
      >
        {running === 'on' && <Spinner />}
        {t('Включить работу Mac')}
      </Button>
    );
  }
  // Every remaining state gets the stop button, including 'offline' and 'no-tcc', so access can be
  // stopped even while the Mac has no connection or lacks a macOS permission.
  return (
    <Button
      {...buttonProps}
      variant="danger"
      onClick={() => change('kill', 'stop', (app) => app.killSwitch())}
    >
      {running === 'kill' && <Spinner />}
      {t('Пауза / Стоп')}
    </Button>
  );
}

function Switches({ mac: { running, change }, state }: LinkedMacProps) {
  const { t } = useI18n();
  const isBusy = running !== null;
  // With both permissions off, switching to view only would send controlEnabled: false and change
  // nothing, so that switch is disabled.
  const isOff = !state.viewEnabled && !state.controlEnabled;
  // Each name has three uses: the React key, the end of the test id, and the action name that is
  // compared with running to place the spinner.
  const switches = [
    {
      name: 'awake',
      label: t('Не давать Mac засыпать'),
      hint: t('Пока Tolva.app открыта и Mac на зарядке, бот может работать с ним в любой момент.'),
      isOn: state.keepAwake,
      isDisabled: isBusy,
      permissions: (isOn: boolean) => ({ keepAwake: isOn }),
    },
    {
      name: 'viewonly',
      label: t('Только просмотр'),
      hint: t('Бот видит экран, но не нажимает и не печатает.'),
      isOn: state.viewEnabled && !state.controlEnabled,
      isDisabled: isBusy || isOff,
      // The switch is the reverse of the stored permission: turning it on sends { controlEnabled:
      // false }, turning it off sends { controlEnabled: true }. The viewing permission is not part
      // of the change.
      permissions: (isOn: boolean) => ({ controlEnabled: !isOn }),
    },
  ];
  return (
    <fieldset className="mac-r17__switches rows rows--plain" aria-label={t('Настройки этого Mac')}>
      {switches.map(({ name, label, hint, isOn, isDisabled, permissions }) => (
        <Row
          key={name}
          isMultiline
          title={label}
          note={hint}
          end={
            <>
              {running === name && <Spinner />}
              <Switch
                label={label}
                checked={isOn}
                disabled={isDisabled}
                testId={`mac-${name}`}
                onChange={(next) =>
                  change(name, 'save', (app) => app.setPermissions(permissions(next)))
                }
              />
            </>
          }
        />
      ))}
    </fieldset>
  );
}
