/*
 * Lists the skills of the selected bot and lets the user toggle them or add one. useSkills() holds
 * the list, the running action and the errors, and this page only keeps whether the form is open.
 * The value of busy ties the parts together: while it is not null, all switches and the submit
 * button are disabled, so the page starts one change at a time.
 */
import { Plus, Sparkles } from 'lucide-react';
import { useRef, useState } from 'react';
import { SkillsOffNote } from '../../connectors/skills/SkillsOffNote';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { FormError } from '../kit/FormError';
import { Panel } from '../kit/Panel';
import { useListFocus } from '../kit/useListFocus';
import { useStore } from '../kit/useStore';
import { useWorkspace } from '../screens/useWorkspace';
import { SkillAddForm } from './SkillAddForm';
import { SkillRow } from './SkillRow';
import { useSkills } from './useSkills';

/** This heading is the same in all languages. */
const heading = 'Skills';

/** The skills of the selected bot, and a form that adds more. */
export function SkillsPage() {
  const { t } = useI18n();
  const { engine, workspaceStore, navigation } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot);
  const [isAddOpen, setIsAddOpen] = useState(false);
  // There are two errors. The one from an action appears among the tools and leaves the list in
  // place, while loadError goes to the panel, which offers the retry.
  const { skills, isLoading, busy, error, loadError, retry, toggle, add } = useSkills(
    engine,
    workspaceStore,
  );
  // The selector must match the class that SkillRow gives its row, so rename both together.
  const list = useListFocus<HTMLDivElement>(busy !== null, '.skill-row');
  // The button that opens the form, kept so that the focus can return to it.
  const opener = useRef<HTMLButtonElement>(null);
  // The loading text appears only while there are no skills yet, so a later reload keeps the rows
  // visible. The rows are keyed by name, which must therefore be unique in the list.
  return (
    <Panel
      className="page-scroll files-skills-panel"
      head={{
        isSection: true,
        eyebrow: bot?.name ?? t('Бот'),
        title: heading,
        description: t(
          'Переключатели меняют доступность навыков только для выбранного бота. Файлы и история не удаляются.',
        ),
        action: (
          <Button
            ref={opener}
            size="sm"
            variant="primary"
            disabled={!bot}
            aria-expanded={isAddOpen}
            onClick={() => setIsAddOpen(!isAddOpen)}
          >
            <Plus size={14} aria-hidden="true" />
            {t('r20a.add')}
          </Button>
        ),
      }}
      tools={
        <>
          <SkillsOffNote />
          {isAddOpen && (
            <SkillAddForm
              isAdding={busy === 'adding'}
              isLocked={busy !== null}
              onAdd={async (skill) => {
                // Anything but a successful addition leaves the form open with its draft, and the
                // error appears below it.
                if (!(await add(skill))) return;
                setIsAddOpen(false);
                // Closing the form removes the element that had the focus. Without this line,
                // keyboard users would have to start again from the top of the page.
                opener.current?.focus();
              }}
            />
          )}
          {error && <FormError>{error}</FormError>}
        </>
      }
      error={loadError}
      onRetry={retry}
      loading={isLoading && skills.length === 0 && t('Загружаем…')}
      empty={
        skills.length === 0 && (
          <EmptyState
            icon={<Sparkles />}
            title={t('Навыков пока нет')}
            description={t('Добавьте источник или текст навыка. Возможно, список ещё загружается.')}
          />
        )
      }
    >
      <div ref={list} className="rows skills-list">
        {skills.map((skill) => (
          <SkillRow key={skill.name} skill={skill} isBusy={busy !== null} onToggle={toggle} />
        ))}
      </div>
      <Button size="sm" onClick={() => navigation.openSettings('skills')}>
        {t('Навыки и MCP')}
      </Button>
    </Panel>
  );
}
