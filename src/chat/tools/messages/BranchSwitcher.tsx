/*
 * Shows a position such as '2 / 3' with an arrow on each side. The component holds no state: it
 * finds the current version by its id, and a click reports the neighbour's id to the parent, which
 * moves the position by passing a new currentId.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import './BranchSwitcher.css';

export interface BranchSwitcherProps {
  /**
   * The order of this array decides what previous and next mean.
   */
  versions: Message[];
  currentId: string;
  onSwitch: (messageId: string) => void;
  disabled: boolean;
}

/** Switches between the versions of an edited question. */
export function BranchSwitcher({ versions, currentId, onSwitch, disabled }: BranchSwitcherProps) {
  const { t } = useI18n();
  // findIndex returns -1 for an id that is not in the list. Raising it to 0 treats the first
  // version as the current one, so the position starts at 1.
  const at = Math.max(
    0,
    versions.findIndex(({ id }) => id === currentId),
  );
  const [position, count] = [at + 1, versions.length];
  const renderButton = (to: number, label: string, Icon: typeof ChevronLeft) => {
    // Undefined beyond either end: at the first of three versions the left arrow asks for index
    // -1, at the last the right arrow asks for index 3. A missing version disables the button, as
    // the disabled prop does for both.
    const version = versions[to];
    return (
      <button
        type="button"
        className="branch-seq65__btn"
        aria-label={label}
        title={label}
        disabled={disabled || !version}
        onClick={() => version && onSwitch(version.id)}
      >
        <Icon aria-hidden="true" />
      </button>
    );
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a `fieldset` is for form fields, and this group has only buttons
    <div
      role="group"
      className="branch-seq65"
      data-branch-seq65={`${position}/${count}`}
      data-find590-skip
      aria-label={t('Версия {value0} из {value1}', { value0: position, value1: count })}
    >
      {renderButton(at - 1, t('Предыдущая версия'), ChevronLeft)}
      <span>
        {position} / {count}
      </span>
      {renderButton(at + 1, t('Следующая версия'), ChevronRight)}
    </div>
  );
}
