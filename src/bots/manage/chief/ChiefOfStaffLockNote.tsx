/*
 * Tells the user that the main bot can only be hidden, and offers one button that hides it or
 * shows it again. The component keeps no state of its own: it reads showMainBot from the
 * navigation store, and the button emits a page event with the opposite value. The texts therefore
 * change only after the store has changed.
 */
import { ShieldCheck } from 'lucide-react';
import { emitPageEvent } from '../../../engine/pageEvents';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import './chief.css';

/**
 * Explains that the main bot cannot be deleted. A button hides the bot in the bot list or shows
 * it again.
 */
export function ChiefOfStaffLockNote() {
  const { t } = useI18n();
  // The extra paragraph, the button's label and its data attribute all follow this one value.
  const isShown = useStore(useWorkspace().navigation, (state) => state.showMainBot);
  return (
    <div className="chief60-lock chief60-lock--settings" role="note" data-chief60-lock="">
      <ShieldCheck aria-hidden="true" />
      <div>
        <p>{t('Главного бота Tolva нельзя удалить — его можно только скрыть из списка')}</p>
        {!isShown && (
          <p>{t('Скрыт из списка — откройте его через поиск или «Показать в списке».')}</p>
        )}
        <Button
          size="sm"
          data-chief60-hide={isShown ? 'hide' : 'show'}
          onClick={() => emitPageEvent('tolva:seq60-show-main-bot', !isShown)}
        >
          {isShown ? t('Скрыть из списка') : t('Показать в списке')}
        </Button>
      </div>
    </div>
  );
}
