import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { cloudPlan, ownerLetter, ownerName } from '../tabs/accountFacts';
import { HomeUsage } from './HomeUsage';

interface HomeProfileProps {
  onOpen: () => void;
  /** Undefined if there is no page about the plan. */
  onManagePlan: (() => void) | undefined;
}

/** Shows the signed-in user and opens the account settings. */
export function HomeProfile({ onOpen, onManagePlan }: HomeProfileProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { cloudSession, session } = useStore(engine, (state) => state);
  const isLocal = session?.kind === 'loopback';
  const signIn = { cloudSession, session };
  const owner = ownerName(signIn);
  const isKnown = session !== null || cloudSession !== null;
  const sessionText = isLocal ? t('Локальная сессия на этом компьютере') : t('Подключено');
  const plan = cloudPlan(signIn) ?? (isLocal ? t('Локальный') : null);
  return (
    <div className="settings-profile" data-r18-profile="">
      <button type="button" data-r18-profile-open="" data-entry="tab account" onClick={onOpen}>
        <span className="settings-profile__face" aria-hidden="true">
          {ownerLetter(signIn)}
        </span>
        <span className="settings-profile__name">
          <strong>{t('Владелец Tolva')}</strong>
          <small data-r18-profile-email={owner ? '' : undefined}>
            {owner || (isKnown ? sessionText : t('Не в сети'))}
          </small>
        </span>
        {plan && <Pill tone="brass">{plan}</Pill>}
      </button>
      <HomeUsage onManagePlan={onManagePlan} />
    </div>
  );
}
