/*
 * Shows the list of model groups beside an editor for one of them. The hook useModelGroups loads,
 * saves and applies groups, while this component holds the group being edited. It keeps two
 * versions of that group: the one that was opened and the one with the user's edits. A save sends
 * both, so that the hook can tell the user's changes from those made elsewhere, and the saved
 * result becomes the new starting point.
 */
import { Plus } from 'lucide-react';
import { useRef, useState } from 'react';
import { newUuid } from '../../engine/newUuid';
import type { ModelGroup } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { PageTitle } from '../../shell/kit/PageTitle';
import { Row } from '../../shell/kit/Row';
import { Spinner } from '../../shell/kit/Spinner';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { GroupEditor } from './GroupEditor';
import { useModelGroups } from './useModelGroups';
import './groups.css';

/**
 * The id is made here, before the first save, and stays the same afterwards. That lets a later
 * save replace the group instead of adding another.
 */
const createGroup = (): ModelGroup => ({
  id: `group-${newUuid()}`,
  name: '',
  botIds: [],
  fallback: [],
});

/** The settings page for groups of bots that share one main model and its backups. */
export function ModelGroupsSettings() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { own, local, isUnsupported, running, error, done, save, apply, clear } =
    useModelGroups(engine);
  // The group as it was before any edits. Passing the function itself makes React create the group
  // on the first render only.
  const [opened, setOpened] = useState(createGroup);
  // Starts as the same object as the opened group, and is replaced by a copy on each edit.
  const [edited, setEdited] = useState(opened);
  const edit = (group: ModelGroup) => {
    // Removes the messages about the group that was open before.
    clear();
    // Both versions must be set together. Otherwise the differences between two separate groups
    // would count as the user's edits.
    setOpened(group);
    setEdited(group);
  };
  const nameField = useRef<HTMLInputElement>(null);
  const startNewGroup = () => {
    edit(createGroup());
    // The editor keeps the same input for every group, so it can be focused before the new group
    // is rendered.
    nameField.current?.focus();
  };
  const saveEdited = async () => {
    // The name is trimmed in a copy, so the field keeps its text until the save succeeds.
    const saved = await save(opened, { ...edited, name: edited.name.trim() });
    // After a failure both versions stay as they are, and the user can try again without losing
    // edits.
    if (!saved) return;
    // The next save compares with this version. With the old one, changes that are already saved
    // would be applied once more.
    setOpened(saved);
    // Keeps what the user has typed during the request.
    setEdited((typed) => (typed === edited ? saved : typed));
  };
  // The hook leaves out local groups whose id is also in the engine's list, so the ids used as row
  // keys do not repeat across the two lists.
  const groups = [...own, ...local];
  const title = t('Группы ботов и резервирование');
  return (
    <div role="tabpanel" className="settings-panel" aria-label={title}>
      <PageTitle
        isSection
        eyebrow={t('Общая политика моделей')}
        title={title}
        description={t(
          'Создайте именованную группу с общей основной моделью и до пяти резервных. Применение меняет только модели; боты, история и навыки сохраняются.',
        )}
      />
      {isUnsupported && (
        <p className="settings-notice">
          {t(
            'На сервере нет раздела групп. Состав групп хранится в браузере, а модели применяются к каждому боту напрямую.',
          )}
        </p>
      )}
      <div className="model-groups">
        <section className="model-groups__list">
          <Button onClick={startNewGroup}>
            <Plus aria-hidden="true" />
            {t('Новая группа')}
          </Button>
          {running === 'load' ? (
            <Spinner label={t('Загружаем группы')} />
          ) : groups.length > 0 ? (
            groups.map((group) => (
              <Row
                key={group.id}
                press={{ onClick: () => edit(group) }}
                isSelected={group.id === edited.id}
                title={<strong>{group.name}</strong>}
                note={[
                  t('{value0} ботов', { value0: group.botIds.length }),
                  ...(local.includes(group) ? [t('в браузере')] : []),
                ].join(' · ')}
              />
            ))
          ) : (
            <EmptyState
              compact
              title={t('Групп пока нет')}
              description={t('Создайте первую группу ниже.')}
            />
          )}
        </section>
        <GroupEditor
          nameField={nameField}
          group={edited}
          isExisting={groups.some(({ id }) => id === edited.id)}
          running={running}
          error={error}
          done={done}
          onChange={(change) => setEdited({ ...edited, ...change })}
          onSave={saveEdited}
          onApply={() => apply(edited)}
        />
      </div>
    </div>
  );
}
