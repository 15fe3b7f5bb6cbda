/*
 * Draws the contents of the opened plus menu and connects each entry to a callback from the
 * composer. Choosing an entry first calls onClose and then the entry's own action, in the same
 * click. The attachment, work, teaching and saved tools entries are always rendered, whereas apps
 * and skills depend on an optional callback. The saved tools entry has no callback prop: it
 * announces itself with a page event. The quota, if there is one, stands above the menu element
 * and so takes no part in its keyboard handling.
 */
import {
  Blocks,
  Camera,
  ClipboardPaste,
  GraduationCap,
  Images,
  Library,
  ListChecks,
  type LucideIcon,
  Paperclip,
  Sparkles,
} from 'lucide-react';
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { handleMenuKey, listMenuEntries } from '../../shell/kit/menuKeys';
import { SelectedCheck } from '../../shell/kit/SelectedCheck';
import type { ComposerPlusMenuProps } from './ComposerPlusMenu';
import './PlusMenuEntries.css';

interface EntryProps {
  Icon: LucideIcon;
  title: ReactNode;
  note: string;
  /**
   * Runs on a click, so also when Enter or Space activates the focused button. Callers here pass
   * the result of closeAndRun.
   */
  onChoose: () => void;
  className?: string;
  /** Whether the option is on. If this is set, the entry is a checkbox. */
  isOn?: boolean;
  'data-composer-library-seq78'?: string;
}

/**
 * Builds a native button with the ARIA role that fits. For example, isOn={false} gives role
 * menuitemcheckbox, aria-checked false and a SelectedCheck, but leaving isOn out gives role
 * menuitem and no check. Testing for undefined is what keeps an option that is off from turning
 * into a plain action. Trimming the class removes the trailing space that an empty className would
 * leave.
 */
function Entry({ Icon, title, note, onChoose, className = '', isOn, ...rest }: EntryProps) {
  return (
    <button
      {...rest}
      type="button"
      {...(isOn === undefined
        ? { role: 'menuitem' }
        : { role: 'menuitemcheckbox', 'aria-checked': isOn })}
      tabIndex={-1}
      className={`composer-plus__entry ${className}`.trim()}
      onClick={onChoose}
    >
      <Icon aria-hidden="true" />
      <span className="composer-plus__text">
        <strong>{title}</strong>
        <small>{note}</small>
      </span>
      {isOn !== undefined && <SelectedCheck isOn={isOn} className="composer-plus__check" />}
    </button>
  );
}

/**
 * The button's own state stays with ComposerPlusMenu; everything else it was given is passed on to
 * here.
 */
type PlusMenuEntriesProps = Omit<ComposerPlusMenuProps, 'disabled' | 'uploadBusy'> & {
  onClose: () => void;
};

/**
 * The entries of the open plus menu. Wide layouts hide those that are available elsewhere on the
 * screen.
 */
export function PlusMenuEntries({ quota, onClose, ...props }: PlusMenuEntriesProps) {
  const { t } = useI18n();
  const menu = useRef<HTMLDivElement>(null);
  // ComposerPlusMenu mounts this component anew for each opening, so running once per mount
  // focuses the first entry every time the menu opens. Without it the focus would stay outside the
  // menu, and its onKeyDown would hear nothing.
  useLayoutEffect(() => {
    // The menu pops up beside the composer, and preventScroll stops the browser from scrolling the
    // page to show the focused entry.
    if (menu.current) listMenuEntries(menu.current)[0]?.focus({ preventScroll: true });
  }, []);

  // The order matters for focus: onClose returns it to the plus button when it was inside the
  // menu, and an action that then focuses something else keeps it there. Run the other way round,
  // closing could take the focus back.
  const closeAndRun = (action: () => void) => () => {
    onClose();
    action();
  };
  // Marks entries for the styles only; it changes neither their role nor their handler.
  const mobileClass = 'composer-plus__mobile-action';
  return (
    <div className="composer-plus__menu">
      {quota && (
        <div className="composer-plus__quota-r20b" data-r20b-plus-quota="">
          {quota}
        </div>
      )}
      <div
        ref={menu}
        role="menu"
        aria-label={t('Действия с сообщением')}
        tabIndex={-1}
        onKeyDown={(event) => handleMenuKey(event, onClose)}
      >
        <Entry
          className="composer-plus__attach"
          Icon={Paperclip}
          title={
            <>
              <span className="composer-plus__desktop-label">{t('Прикрепить файлы')}</span>
              <span className="composer-plus__mobile-label">{t('Файлы')}</span>
            </>
          }
          note={t('Файлы, папки или снимок из буфера')}
          onChoose={closeAndRun(props.onAttach)}
        />
        <Entry
          className={mobileClass}
          Icon={Camera}
          title={t('Камера')}
          note={t('Снять фото на телефон')}
          onChoose={closeAndRun(props.onCamera)}
        />
        <Entry
          className={mobileClass}
          Icon={Images}
          title={t('Фото')}
          note={t('Выбрать изображения из медиатеки')}
          onChoose={closeAndRun(props.onPhotos)}
        />
        <Entry
          className={mobileClass}
          Icon={ClipboardPaste}
          title={t('Вставить')}
          note={t('Текст или изображение из буфера обмена')}
          onChoose={closeAndRun(props.onPaste)}
        />
        {props.onApps && (
          <Entry
            className={mobileClass}
            Icon={Blocks}
            title={t('Приложения')}
            note={t('Опубликованные приложения')}
            onChoose={closeAndRun(props.onApps)}
          />
        )}
        {props.onSkills && (
          <Entry
            className={mobileClass}
            Icon={Sparkles}
            title={t('Навыки')}
            note={t('Готовые сценарии')}
            onChoose={closeAndRun(props.onSkills)}
          />
        )}
        <Entry
          Icon={ListChecks}
          title={t('Работать до результата')}
          note={t('Не останавливаться на плане')}
          isOn={props.workUntilDone}
          onChoose={closeAndRun(props.onToggleWork)}
        />
        <Entry
          Icon={GraduationCap}
          title={t('Научить задаче')}
          note={t('Сохранить навык для бота')}
          onChoose={closeAndRun(props.onTeach)}
        />
        <Entry
          data-composer-library-seq78=""
          Icon={Library}
          title={t('Мои инструменты')}
          note={t('Сохранённые приложения и шаблоны')}
          onChoose={closeAndRun(() => emitPageEvent('tolva:canvas-library-seq78', {}))}
        />
      </div>
    </div>
  );
}
