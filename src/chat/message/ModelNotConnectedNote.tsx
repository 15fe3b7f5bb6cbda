/*
 * Explains that no model was connected and offers one way forward. The readiness store decides
 * between three outcomes: a sponsor note, a switch to a suggested model, or the callback for
 * connecting a provider.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { SponsorErrorNote } from '../readiness/SponsorErrorNote';
import './notes.css';

/** Replaces an answer that failed because the model's account was not signed in. */
export function ModelNotConnectedNote() {
  const { t } = useI18n();
  const { readiness } = useChat();
  const { callbacks } = useWorkspace();
  const isSponsored = useStore(readiness, (state) => state.isSponsored);
  const target = useStore(readiness, (state) => state.switchTarget);
  const isSwitching = useStore(readiness, (state) => state.isSwitching);

  // Sponsored use takes precedence, so neither the switch nor the connect button appears then,
  // even if a target exists.
  if (isSponsored) {
    return (
      <div className="message-auth-note">
        <SponsorErrorNote />
      </div>
    );
  }
  // A target without a model is not enough. The label and the click handler both depend on this
  // value, so the button does what it says.
  const canSwitch = Boolean(target?.model);
  const label = canSwitch
    ? t('Переключить на {value0} →', { value0: target?.name ?? '' })
    : t('Подключить ИИ →');
  // While a switch is running the button is disabled and its label changes, which prevents a
  // second click from starting another.
  return (
    <div className="message-auth-note">
      <strong>{t('Модель не была подключена')}</strong>
      <p>
        {t('Подключите провайдера или выберите готовую модель, затем отправьте сообщение снова.')}
      </p>
      <Button
        size="sm"
        disabled={isSwitching}
        onClick={() => (canSwitch ? readiness.switchModel() : callbacks.onConnectAI())}
      >
        {isSwitching ? t('Переключаем…') : label}
      </Button>
    </div>
  );
}
