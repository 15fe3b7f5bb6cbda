/*
 * Draws the top bar of the home sheet: the owner's initial, which opens the settings, then a title
 * or scope switch, then the buttons for new chats and bots. The two sessions are read from the
 * engine, so the initial follows a change of account. The callbacks from `HomeSheet` already close
 * the sheet, and only the new chat does this here itself.
 */
import { Plus, SquarePen, X } from 'lucide-react';
import { emitPageEvent } from '../../../engine/pageEvents';
import { useI18n } from '../../../i18n/I18nProvider';
import { ToolButton } from '../../kit/ToolButton';
import { useStore } from '../../kit/useStore';
import { ownerLabels } from '../../screens/ownerLabels';
import { useWorkspace } from '../../screens/useWorkspace';
import { ScopeSwitch } from './ScopeSwitch';
import '../../kit/roundButtons.css';
import '../../kit/SheetTopBar.css';

interface HomeTopProps {
  /**
   * The compact bar has the scope switch in place of the title, and no close button.
   */
  isCompact: boolean;
  onOpenSettings: () => void;
  /**
   * Without it, the button for a new bot is left out, but the one for a new chat stays.
   */
  onCreate?: () => void;
  onClose: () => void;
}

export function HomeTop({ isCompact, onOpenSettings, onCreate, onClose }: HomeTopProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const session = useStore(engine, (state) => state.session);
  const cloudSession = useStore(engine, (state) => state.cloudSession);
  // The initial is hidden from screen readers, because the button has its own label and a single
  // letter would say little.
  const { ownerInitial } = ownerLabels(session, cloudSession);
  // Asks for the new chat through a page event, so this bar needs no access to the code that
  // creates it. The event goes out before the sheet closes.
  const startChat = () => {
    emitPageEvent('tolva:start-fresh');
    onClose();
  };
  return (
    <div className="r18-topbar r18-home__top">
      <div className="r18-topbar__side">
        <button
          type="button"
          className="r18-owner"
          data-r18-owner=""
          aria-label={t('Открыть настройки')}
          title={t('Настройки')}
          onClick={() => onOpenSettings()}
        >
          <span aria-hidden="true">{ownerInitial}</span>
        </button>
      </div>
      {isCompact ? (
        <ScopeSwitch onBeforeOpen={onClose} />
      ) : (
        <strong className="r18-topbar__title">{t('Боты')}</strong>
      )}
      <div className="r18-topbar__side r18-topbar__side--end">
        <ToolButton
          className="r18-round"
          data-r18-new-chat=""
          icon={SquarePen}
          label={t('+ Новый чат')}
          onClick={startChat}
        />
        {onCreate && (
          <ToolButton
            className="r18-round"
            data-r18-create=""
            icon={Plus}
            label={t('Создать бота')}
            onClick={onCreate}
          />
        )}
        {!isCompact && (
          <ToolButton
            className="r18-round r18-home__close"
            data-r18-close=""
            icon={X}
            label={t('Закрыть')}
            onClick={onClose}
          />
        )}
      </div>
    </div>
  );
}
