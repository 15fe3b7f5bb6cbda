/*
 * Lets the user step through the versions of an artifact, jump to one and roll back to the one
 * shown. Moving only dispatches an index change, and the new version then arrives through the
 * props. A rollback stores a pin and asks for the change in the chat, but it does not alter the
 * list of versions.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { readCanvasPin, writeCanvasPin } from '../versions/rollback';
import { VersionPicker } from '../versions/VersionPicker';
import { requestRollback } from './chatActions';
import type { PanelProps } from './panelContext';

interface CanvasVersionsProps {
  panelProps: PanelProps;
  /**
   * Together with the kind of the artifact, it identifies the stored pin.
   */
  threadKey: string;
}

/**
 * The buttons that switch between versions. Pinned versions are read on mount, so remount this
 * for another thread or kind.
 */
export function CanvasVersions({ panelProps: { state, context }, threadKey }: CanvasVersionsProps) {
  const { t } = useI18n();
  const { artifact, dispatch } = context;
  // The initializer runs once per mount, so later changes of the pin have to go through
  // `setPinnedId`.
  const [pinnedId, setPinnedId] = useState(() => readCanvasPin(threadKey, artifact.kind));
  const { artifacts, index } = state;
  const total = artifacts.length;

  // Writes the pin for later mounts and sets the state for the picker that is visible now. The
  // message for the bot comes last and is only placed in the composer.
  function rollBack() {
    writeCanvasPin(threadKey, artifact.kind, artifact.id);
    setPinnedId(artifact.id);
    requestRollback(context);
  }

  // The group's label counts positions, so index 1 of 3 reads as version 2 of 3. The visible text
  // shows the artifacts' own version numbers instead, which need not match their positions.
  return (
    <div className="canvas-seq70__history">
      {/* biome-ignore lint/a11y/useSemanticElements: a `fieldset` is for form fields, and this group has only buttons */}
      <div
        className="canvas-seq70__versions"
        role="group"
        aria-label={t('Версия {value0} из {value1}', { value0: index + 1, value1: total })}
      >
        <IconButton
          label={t('Предыдущая версия')}
          className="canvas-seq70__icon"
          data-canvas-prev-seq70=""
          disabled={index === 0}
          onClick={() => dispatch({ type: 'prev' })}
        >
          <ChevronLeft aria-hidden />
        </IconButton>
        <span data-canvas-vlabel-seq70="">
          {`v${artifact.version} / v${artifacts.at(-1)?.version ?? total}`}
        </span>
        <IconButton
          label={t('Следующая версия')}
          className="canvas-seq70__icon"
          data-canvas-next-seq70=""
          disabled={index === total - 1}
          onClick={() => dispatch({ type: 'next' })}
        >
          <ChevronRight aria-hidden />
        </IconButton>
      </div>
      <VersionPicker
        artifacts={artifacts}
        index={index}
        pinnedId={pinnedId}
        onGoTo={(wanted) => dispatch({ type: 'goto', index: wanted })}
        onRollback={rollBack}
      />
    </div>
  );
}
