/*
 * Renders a numbered list of steps, where a step may have a button that opens the screen, the
 * files or the apps. The engine's `done` flag and the presses remembered here together decide
 * whether a step gets a check mark. Opening the screen and the files is left to the parent's
 * callbacks, while the apps are opened through a page event.
 */
import { Check } from 'lucide-react';
import { useState } from 'react';
import type { ChecklistAction, PackageChecklistItem } from '../../engine/computers/builtinPackages';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Row } from '../../shell/kit/Row';

interface FirstStepsProps {
  steps: readonly PackageChecklistItem[];
  onOpenScreen: () => void;
  onOpenFiles: () => void;
}

/**
 * The checklist for the first minutes after a package (a ready-made setup for a computer) was
 * installed.
 */
export function FirstSteps({ steps, onOpenScreen, onOpenFiles }: FirstStepsProps) {
  const { t, language } = useI18n();
  // Ids of the steps whose button was pressed. They live in this component alone, so they are lost
  // on unmount, and then just the `done` flags count. An id may occur twice after repeated
  // presses, which does not matter to `includes`.
  const [pressed, setPressed] = useState<readonly string[]>([]);

  // The `Record` type makes the compiler ask for an entry when a new action is added. An undefined
  // entry means that the step has no button.
  const stepActions: Record<ChecklistAction, { text: string; go: () => void } | undefined> = {
    open_screen: { text: t('Открыть экран'), go: onOpenScreen },
    open_files: { text: t('Открыть папку'), go: onOpenFiles },
    connect_apps: { text: t('Подключить'), go: () => emitPageEvent('tolva:open-apps-589') },
    none: undefined,
  };
  // This return must stay below the hooks, because React needs the same hooks in each render, also
  // when the list changes from empty to filled.
  if (steps.length === 0) return null;
  const isDone = ({ id, done }: PackageChecklistItem) => done || pressed.includes(id);
  return (
    <section className="seq66-steps">
      <h3>{t('Первые 10 минут')}</h3>
      <ol className="rows">
        {steps.map((step, index) => {
          const stepAction = stepActions[step.action];
          return (
            <Row
              key={step.id}
              as="li"
              isMultiline
              className={isDone(step) ? 'seq66-step is-done' : 'seq66-step'}
              data-seq66-step={step.id}
              mark={
                <span className="seq66-number">
                  {isDone(step) ? <Check aria-label={t('Готово')} /> : index + 1}
                </span>
              }
              title={step.text[language]}
              note={t('~{value0} мин', { value0: step.estimatedMin })}
              actions={
                stepAction && (
                  <Button
                    size="sm"
                    variant={isDone(step) ? 'secondary' : 'primary'}
                    data-seq66-step-go={step.action}
                    onClick={() => {
                      // The step counts as done once its button is pressed, whatever the user does
                      // afterwards. The button stays usable and just becomes secondary.
                      setPressed((known) => [...known, step.id]);
                      stepAction.go();
                    }}
                  >
                    {stepAction.text}
                  </Button>
                )
              }
            />
          );
        })}
      </ol>
    </section>
  );
}
