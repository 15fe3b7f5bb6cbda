/*
 * Renders the open plus menu: an optional quota block, then buttons that each carry an icon, a
 * title and a note. Every choice goes through closeThen, which closes the menu before the action
 * runs. The entries for apps and skills exist only when their callbacks are given, and the one for
 * saved tools only while hasToolLibrary is true; that last one emits a page event instead of
 * calling a prop. On mounting, focus moves to the first listed entry, and key presses inside the
 * menu bubble up to handleMenuKey.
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
import { hasToolLibrary } from './myTools';
import './PlusMenuEntries.css';

interface EntryProps {
  Icon: LucideIcon;
  title: ReactNode;
  note: string;
  onChoose: () => void;
  className?: string;
  /** Makes it an entry that is switched on and off. */
  isOn?: boolean;
  'data-composer-library-seq78'?: string;
}

/**
 * One row of the menu. The role depends on whether isOn is defined, not on whether it is true:
 * undefined gives a plain menuitem, while false gives a menuitemcheckbox with aria-checked false
 * and still renders SelectedCheck. The rest props are spread first, so the type, role, tabIndex
 * and class that follow win over them. With tabIndex -1 a row stays out of the Tab order but can
 * still be focused from code.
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
 * Drops two props that nothing here reads, and adds the callback that closeThen calls and
 * handleMenuKey receives.
 */
type PlusMenuEntriesProps = Omit<ComposerPlusMenuProps, 'disabled' | 'uploadBusy'> & {
  onClose: () => void;
};

/** The open plus menu. Wide layouts leave out what is nearer at hand there. */
export function PlusMenuEntries({ quota, onClose, ...props }: PlusMenuEntriesProps) {
  const { t } = useI18n();
  const menu = useRef<HTMLDivElement>(null);
  // A layout effect moves the focus before the browser paints. The empty dependency list limits it
  // to mounting, so a later render does not pull the focus back to the top.
  useLayoutEffect(() => {
    // The quota block lies outside this ref, so a control inside it is not a candidate for the
    // first focus.
    if (menu.current) listMenuEntries(menu.current)[0]?.focus({ preventScroll: true });
  }, []);

  // Returns a handler and runs nothing itself, so it can be called while rendering. Closing comes
  // first so that whatever focus change the action makes is not undone by the closing.
  const closeThen = (act: () => void) => () => {
    onClose();
    act();
  };
  // Entries with this class are rendered at every width. Hiding them is left to the styles, so
  // they can be in the DOM of a wide layout too.
  const phone = 'composer-plus__mobile-action';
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
          onChoose={closeThen(props.onAttach)}
        />
        <Entry
          className={phone}
          Icon={Camera}
          title={t('Камера')}
          note={t('Снять фото на телефон')}
          onChoose={closeThen(props.onCamera)}
        />
        <Entry
          className={phone}
          Icon={Images}
          title={t('Фото')}
          note={t('Выбрать изображения из медиатеки')}
          onChoose={closeThen(props.onPhotos)}
        />
        <Entry
          className={phone}
          Icon={ClipboardPaste}
          title={t('Вставить')}
          note={t('Текст или изображение из буфера обмена')}
          onChoose={closeThen(props.onPaste)}
        />
        {props.onApps && (
          <Entry
            className={phone}
            Icon={Blocks}
            title={t('Приложения')}
            note={t('Опубликованные приложения')}
            onChoose={closeThen(props.onApps)}
          />
        )}
        {props.onSkills && (
          <Entry
            className={phone}
            Icon={Sparkles}
            title={t('Навыки')}
            note={t('Готовые сценарии')}
            onChoose={closeThen(props.onSkills)}
          />
        )}
        <Entry
          Icon={ListChecks}
          title={t('Работать до результата')}
          note={t('Не останавливаться на плане')}
          isOn={props.workUntilDone}
          onChoose={closeThen(props.onToggleWork)}
        />
        <Entry
          Icon={GraduationCap}
          title={t('Научить задаче')}
          note={t('Сохранить навык для бота')}
          onChoose={closeThen(props.onTeach)}
        />
        {hasToolLibrary && (
          <Entry
            data-composer-library-seq78=""
            Icon={Library}
            title={t('Мои инструменты')}
            note={t('Сохранённые приложения и шаблоны')}
            onChoose={closeThen(() => emitPageEvent('tolva:canvas-library-seq78', {}))}
          />
        )}
      </div>
    </div>
  );
}
