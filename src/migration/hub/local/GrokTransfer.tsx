/*
 * Asks for a last confirmation and then has the settings store import one part of an agent's data
 * into a bot. The part selects the texts, names the running action and is passed to the store, so
 * these three cannot drift apart. Success closes the panel and leaves a notice in the shared
 * action, which outlives the panel.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { LocalAction } from './useLocalAction';

export type GrokPart = 'history' | 'assets';

/**
 * These are translation keys, not final texts: the translator exists only inside the component.
 * The Record type makes the compiler demand an entry for each new part.
 */
const parts: Record<GrokPart, { title: string; note: string; done: string }> = {
  history: {
    title: 'Перенести историю?',
    note: 'Сообщения добавятся выбранному агенту.',
    done: 'История перенесена выбранному агенту.',
  },
  assets: {
    title: 'Перенести материалы?',
    note: 'После переноса материал может исчезнуть из очереди связи.',
    done: 'Найденные файлы перенесены выбранному агенту.',
  },
};

interface GrokTransferProps {
  part: GrokPart;
  /**
   * The agent is identified by its name, whereas the target below is identified by its id.
   */
  source: string;
  targetId: string;
  action: LocalAction;
  onClose: () => void;
}

/** Asks for confirmation before the data of a Grok Bot agent is copied to a bot. */
export function GrokTransfer({ part, source, targetId, action, onClose }: GrokTransferProps) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  // Undefined if no bot has this id; the panel then shows a general phrase in place of the name.
  const target = useStore(engine, (state) => state.bots.find(({ id }) => id === targetId));
  const { title, note, done } = parts[part];
  const transfer = () =>
    action.runWithNotice(part, async () => {
      await settingsStore.importGrokPart(part, targetId, source);
      // Runs after the import has succeeded. If the import rejects, this line is skipped and the
      // confirmation stays open for another attempt.
      onClose();
      return t(done);
    });
  return (
    <fieldset className="local-form" aria-label={t('Подтверждение переноса')}>
      <legend>
        <span className="eyebrow">{t('Последняя проверка')}</span>
        {t(title)}
      </legend>
      <p>
        {t('Откуда: {value0}', { value0: source })}
        <br />
        {t('Кому: {value0}', { value0: target?.name ?? t('выбранный агент') })}
      </p>
      <p>
        {t('Запись начнётся только после подтверждения.')} {t(note)}
      </p>
      <div className="settings-card__actions">
        <Button variant="ghost" disabled={action.running !== null} onClick={onClose}>
          {t('Отмена')}
        </Button>
        <Button disabled={action.running !== null} onClick={transfer}>
          {action.running === part && <Spinner />}
          {t('Подтвердить перенос')}
        </Button>
      </div>
    </fieldset>
  );
}
