/*
 * Shows this computer's address in the Tailscale network, the current problem if there is one, and
 * a button to check again. An address appears only while sharing is on; sharing without an address
 * reads as not answering yet.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { type CompanionState, shownProblem } from './companion';

interface TailnetAddressProps {
  state: CompanionState;
  disabled: boolean;
  onCheck: () => void;
}

export function TailnetAddress({ state, disabled, onCheck }: TailnetAddressProps) {
  const { t } = useI18n();
  // Without a share all three fields are undefined, which displays as switched off.
  const { on, https, origin } = state.tailnetShare ?? {};
  // Can be set even while sharing is off, because `tailscaleProblem` does not depend on the share.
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
