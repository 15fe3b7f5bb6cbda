/*
 * Shows the settings through which phones and other computers reach this computer, and renders
 * nothing when there is no bridge to the companion. The state belongs to the caller: it arrives in
 * remoteAccess, and useCompanionState gets that object together with the bridge. Changes made in
 * the panel go through one shared action, whose running id marks the row at work and disables the
 * others. Handlers pass act an id, a bridge call and, in some cases, a notice text. The pairing
 * code has its own hook, which shares the same action, so pairing and route changes block each
 * other.
 */
import { Coffee, Monitor, ShieldCheck, Wifi } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Pill } from '../../shell/kit/Pill';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { useAction } from '../../shell/kit/useAction';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import {
  type CompanionBridge,
  type CompanionState,
  companionBridge,
  isCompanionRouteOn,
  shownProblem,
} from './companion';
import { PairedPhones } from './PairedPhones';
import { PhonePairing } from './PhonePairing';
import { ReachToggle } from './ReachToggle';
import { type RemoteAccessState, useCompanionState } from './useCompanionState';
import { type PairingApi, usePhoneCode } from './usePhoneCode';
import './devices.css';

/** Lists the browser features that are missing without HTTPS. */
function PlainHttpNote() {
  const { t } = useI18n();
  return (
    <p className="devices__note">
      {t(
        'Адрес без шифрования: приложение не установить на телефон, без сети оно не работает, микрофон недоступен. Всё это есть по адресу Tailscale.',
      )}
    </p>
  );
}

interface TailnetAddressProps {
  state: CompanionState;
  disabled: boolean;
  onCheck: () => void;
}

/**
 * The address has three states: on with an origin shows the address, on without an origin says
 * that it does not answer yet, and anything else reads as off. A problem is shown below in each of
 * them, so an address that is displayed can still carry a warning.
 */
function TailnetAddress({ state, disabled, onCheck }: TailnetAddressProps) {
  const { t } = useI18n();
  // A missing share becomes an empty object, so all three values are undefined and the address
  // reads as off.
  const { on, https, origin } = state.tailnetShare ?? {};
  const problem = shownProblem(state);
  return (
    <div className="dev590-address" data-dev590-share={on ? 'on' : 'off'}>
      <strong>{t('Адрес в Tailscale')}</strong>
      {on && origin ? (
        <span>
          <code>{origin}</code>{' '}
          <Pill tone={https ? 'success' : 'muted'}>{https ? 'HTTPS' : t('внутри WireGuard')}</Pill>
        </span>
      ) : (
        <span>{on ? t('Пока не отвечает') : t('Выключен')}</span>
      )}
      {problem && <p>{problem}</p>}
      <Button size="sm" disabled={disabled} onClick={onCheck}>
        {t('Проверить снова')}
      </Button>
    </div>
  );
}

interface DesktopReachPanelProps {
  /**
   * Undefined and null differ here. Undefined picks the default companionBridge(), while null is
   * kept and hides the panel.
   */
  bridge?: CompanionBridge | null;
  /**
   * A null state inside means that nothing has been loaded yet, which keeps the switches disabled.
   */
  remoteAccess: RemoteAccessState;
  notify: (text: string) => void;
  pairingApi: PairingApi;
}

/** The settings for how phones and other computers connect to this computer. */
export function DesktopReachPanel({ bridge = companionBridge(), ...rest }: DesktopReachPanelProps) {
  // The check sits in a component of its own because the panel below calls hooks that need a
  // bridge, and hooks may not follow a conditional return.
  return bridge && <RemoteAccessPanel bridge={bridge} {...rest} />;
}

/**
 * Expects a bridge that exists. Some of its methods are optional, so each switch that depends on
 * one is disabled when the method is absent.
 */
function RemoteAccessPanel({
  bridge,
  remoteAccess,
  notify,
  pairingApi,
}: DesktopReachPanelProps & { bridge: CompanionBridge }) {
  const { t } = useI18n();
  // A single action serves the whole panel. With one action per row, two bridge calls could
  // overlap and each write its own result to the state.
  const action = useAction();
  const { running, error, setError } = action;
  const { act, load } = useCompanionState(bridge, remoteAccess, action, notify);
  const phoneCode = usePhoneCode(pairingApi, action, notify);
  // The section that gets this ref has tabIndex -1, so code can move the focus to it although the
  // Tab key skips it. Controls are disabled during an action, and a disabled button can lose the
  // focus.
  const panel = useFocusAfterBusy<HTMLElement>(running !== null);
  // Before the first state arrives the switches would show values that are not known, so they stay
  // disabled. The refresh button looks at running alone, which lets the user load again while the
  // state is still null.
  const isBusy = running !== null || remoteAccess.state === null;
  const state = remoteAccess.state ?? {};
  // Both routes may be undefined. The Wi‑Fi address further down therefore needs the route to be
  // on and to have an origin before it appears.
  const { wifi, tailscale } = state.routes ?? {};
  const isTailscaleOn = isCompanionRouteOn(tailscale);
  // Prefers the dedicated method and falls back to the general route call. With neither, the
  // result is undefined, but the switch is then disabled by the same pair of checks.
  const setTailscale = (on: boolean) =>
    bridge.setTailscale ? bridge.setTailscale(on) : bridge.setRoute?.('tailscale', on);
  // The id must equal the one given to act, or the row will not show that it is busy. For example,
  // while running is 'wifi', the Wi‑Fi row has isBusy true and the other three have it false, yet
  // all four are disabled. An id such as 'revoke:7' marks no row but still disables them.
  const toggle = (id: string, isOffered = true) => ({
    id,
    isBusy: running === id,
    disabled: isBusy || !isOffered,
  });
  return (
    <section
      ref={panel}
      tabIndex={-1}
      className="surface-card settings-card dev590"
      data-dev590=""
      data-dev590-mode="desktop"
    >
      <header className="settings-card__head">
        <span className="eyebrow">{t('Этот компьютер')}</span>
        <h3>{t('Телефон и другие компьютеры')}</h3>
        <RefreshButton
          disabled={running !== null}
          isLoading={running === 'load'}
          onRefresh={load}
        />
      </header>
      <p>
        {t(
          'Выберите, как телефон и компьютеры находят этот Tolva. Каждый способ включается отдельно.',
        )}
      </p>
      <div className="rows">
        <ReachToggle
          {...toggle('wifi', Boolean(bridge.setRoute))}
          icon={<Wifi aria-hidden="true" />}
          label={t('Та же сеть Wi‑Fi')}
          hint={t('Телефон дома в той же сети подключается напрямую.')}
          checked={isCompanionRouteOn(wifi)}
          onChange={(on) =>
            act(
              'wifi',
              () => bridge.setRoute?.('wifi', on),
              on ? t('Wi‑Fi включён') : t('Wi‑Fi выключен'),
            )
          }
        >
          {wifi?.on && wifi.origin && (
            <div className="dev590-address">
              <code>{wifi.origin}</code>
              <PlainHttpNote />
            </div>
          )}
        </ReachToggle>
        <ReachToggle
          {...toggle('tailscale', Boolean(bridge.setTailscale ?? bridge.setRoute))}
          icon={<ShieldCheck aria-hidden="true" />}
          label="Tailscale"
          hint={
            tailscale?.name ?? state.tailnetName ?? t('Частная сеть между вашими устройствами.')
          }
          checked={isTailscaleOn}
          onChange={(on) =>
            act(
              'tailscale',
              () => setTailscale(on),
              on ? t('Tailscale включён') : t('Tailscale выключен'),
              // No success notice while the address still has a problem, which is shown below it.
              (next) => !on || shownProblem(next) === null,
            )
          }
        />
        <ReachToggle
          {...toggle('computers', Boolean(bridge.setTailscaleComputers))}
          icon={<Monitor aria-hidden="true" />}
          label={t('Мои другие компьютеры (Tailscale)')}
          hint={t('Ваши компьютеры в Tailscale открывают этот Tolva по адресу ниже.')}
          checked={tailscale?.computers === true}
          onChange={(on) => act('computers', () => bridge.setTailscaleComputers?.(on))}
        />
        <ReachToggle
          {...toggle('keep-awake')}
          icon={<Coffee aria-hidden="true" />}
          label={t('Не засыпать')}
          hint={t('Компьютер не засыпает, пока он доступен.')}
          checked={state.keepAwake === true}
          onChange={(on) => act('keep-awake', () => bridge.keepAwake(on))}
        />
      </div>
      {error && <FormError>{error}</FormError>}
      <TailnetAddress
        state={state}
        disabled={isBusy || !isTailscaleOn || !bridge.refreshTailscale}
        onCheck={() => act('refresh', () => bridge.refreshTailscale?.(), t('Tailscale проверен'))}
      />
      <PhonePairing
        {...phoneCode}
        state={state}
        disabled={isBusy}
        onCopied={(wasCopied) =>
          wasCopied
            ? notify(t('Ссылка скопирована'))
            : setError(t('Не удалось скопировать — выделите ссылку вручную'))
        }
      />
      <PairedPhones
        state={state}
        disabled={isBusy}
        onRevoke={(id) => act(`revoke:${id}`, () => bridge.revoke(id), t('Телефон отключён'))}
        onRoutes={
          bridge.routes &&
          ((id, where) => void act(`routes:${id}`, () => bridge.routes?.(id, where)))
        }
      />
    </section>
  );
}
