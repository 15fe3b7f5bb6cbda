/*
 * Draws the profile card at the top of the settings home: who is signed in, the plan, and how much
 * of the free messages is used. Identity and plan come from the two sessions in the engine store,
 * the usage from the starter access status. Each value has a fallback, so the card can be drawn
 * without any session.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { usedPercent } from '../../models/starter/status';
import { useStarterAccess } from '../../models/starter/useStarterAccess';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { cloudPlan, ownerLetter, ownerName } from '../tabs/accountFacts';

/** Shows the used share of the free messages, if the engine counts them. */
function HomeUsage({ onManagePlan }: { onManagePlan: (() => void) | undefined }) {
  const { t } = useI18n();
  // Null means unknown and differs from zero: the text shows a dash instead of "0%", although the
  // meter is empty in both cases.
  const percent = usedPercent(useStarterAccess().status);
  return (
    <div className="settings-usage" data-r18-usage={percent ?? 'n/a'}>
      <span>{t('Использовано')}</span>
      <strong>{percent === null ? '—' : `${percent}%`}</strong>
      {/* biome-ignore lint/a11y/useSemanticElements: browsers draw a `meter` element in their own colours */}
      <span
        className="settings-usage__meter"
        role="meter"
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent ?? 0}
        aria-label={t('Использовано')}
      >
        <span style={{ width: `${percent ?? 0}%` }} />
      </span>
      {onManagePlan && (
        <Button size="sm" data-r18-manage="" data-entry="tab plan" onClick={onManagePlan}>
          {t('Управлять подпиской')}
        </Button>
      )}
    </div>
  );
}

interface HomeProfileProps {
  /**
   * Called by the large profile button, apart from the plan button in the usage part.
   */
  onOpen: () => void;
  /** Undefined if there is no page about the plan. */
  onManagePlan: (() => void) | undefined;
}

/** Shows the signed-in user and opens the account settings. */
export function HomeProfile({ onOpen, onManagePlan }: HomeProfileProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // The whole state is selected, so the card follows both sessions but may also render again after
  // other engine changes.
  const { cloudSession, session } = useStore(engine, (state) => state);
  const isLocal = session?.kind === 'loopback';
  const signIn = { cloudSession, session };
  const owner = ownerName(signIn);
  // One session of either kind is enough. It matters when the owner has no name: the card then
  // shows the kind of session, or that Tolva is offline if there is none.
  const isKnown = session !== null || cloudSession !== null;
  const sessionText = isLocal ? t('Локальная сессия на этом компьютере') : t('Подключено');
  // A cloud plan wins over the local label, even in a loopback session. With neither, plan is null
  // and no pill is drawn.
  const plan = cloudPlan(signIn) ?? (isLocal ? t('Локальный') : null);
  // The usage part stands beside the button and not inside it, because it may hold a button of its
  // own, and HTML does not allow nested buttons.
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
