/*
 * Lets the user move between the versions of a canvas and roll back to one of them. The component
 * keeps no state: the shown index and the pinned id come in as props, and both actions go out
 * through callbacks. Beside the menu there is a label, a rollback button or nothing, depending on
 * the shown version.
 */
import { History, Pin } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { SelectBox } from '../../../shell/kit/SelectBox';
import type { CanvasArtifact } from '../artifacts';
import { VersionOptions } from './VersionOptions';

interface VersionPickerProps {
  artifacts: CanvasArtifact[];
  index: number;
  /** The id of the version that the user has rolled back to. */
  pinnedId: string | undefined;
  /**
   * Receives a position in `artifacts`, not a version number. The menu reports its value as a
   * string, so it is converted first.
   */
  onGoTo: (index: number) => void;
  /**
   * Gets no argument, so the parent has to apply it to the version at `index`.
   */
  onRollback: () => void;
}

/** A menu that selects a version, and a button that rolls back to the selected one. */
export function VersionPicker(props: VersionPickerProps) {
  const { artifacts, index, pinnedId, onGoTo, onRollback } = props;
  const { t } = useI18n();
  if (artifacts.length < 2) return null;

  const isPinned = artifacts[index]?.id === pinnedId;
  // The list runs from oldest to newest. With four versions and the second one pinned, index 1
  // shows the label, indexes 0 and 2 show the button, and index 3 shows neither.
  const isNewest = index === artifacts.length - 1;
  const rollback = t('Откатиться к этой версии');
  return (
    <div className="canvas-seq77__vpick">
      <SelectBox
        toolbarClass="canvas-seq77__vselect"
        data-canvas-vselect-seq77=""
        aria-label={t('Версия')}
        value={index}
        onChange={(event) => onGoTo(Number(event.target.value))}
      >
        <VersionOptions
          artifacts={artifacts}
          getNotes={({ id }, at) => [
            at === artifacts.length - 1 && t('новая'),
            id === pinnedId && t('текущая'),
          ]}
        />
      </SelectBox>
      {isPinned ? (
        <span
          className="canvas-seq77__pinned"
          data-canvas-pinned-seq77=""
          title={t('Текущая версия')}
        >
          <Pin aria-hidden />
          <span className="canvas-seq77__words">{t('Текущая версия')}</span>
        </span>
      ) : (
        !isNewest && (
          <Button
            className="canvas-seq77__rollback"
            variant="ghost"
            size="sm"
            data-canvas-rollback-seq77=""
            title={rollback}
            onClick={onRollback}
          >
            <History aria-hidden />
            <span className="canvas-seq77__words">{rollback}</span>
          </Button>
        )
      )}
    </div>
  );
}
