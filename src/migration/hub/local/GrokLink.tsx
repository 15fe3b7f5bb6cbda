/*
 * Shows whether the link to Grok Bot exists and lets the user switch it on. The state is read from
 * the connector in the settings store; connecting goes through the shared action, so it cannot
 * overlap with an import or a transfer started through the same action. If the Grok lookup failed,
 * the status pill, the counts and the button are all left out, because the state of the link is
 * then unknown.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Pill } from '../../../shell/kit/Pill';
import { Spinner } from '../../../shell/kit/Spinner';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { LocalAction } from './useLocalAction';

/** Manages the permanent link through which Grok Bot sends new messages and files. */
export function GrokLink({ action }: { action: LocalAction }) {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  const { connector, grokError } = useStore(settingsStore, (all) => all);
  // Undefined both before a connector is loaded and when the connector has no link. In either case
  // the pill says that the link is off.
  const link = connector?.link;
  // The name given here is what the button compares with the running action, so its spinner
  // appears for this task and not for others.
  const connect = () =>
    action.runWithNotice('connector', async () => {
      // The notice is returned after this call has resolved. A rejection skips it and leaves the
      // error to the action.
      await settingsStore.connectGrok();
      return t('Связь с Grok Bot включена. Теперь можно отдельно подтвердить перенос.');
    });
  return (
    <section className="settings-card">
      <header className="settings-card__head">
        <span className="eyebrow">{t('По желанию')}</span>
        <h3>{t('Связь с Grok Bot')}</h3>
        {!grokError && (
          <Pill tone={link ? 'success' : 'neutral'}>
            {t(link ? 'Связь включена' : 'Связь выключена')}
          </Pill>
        )}
      </header>
      <p>
        {t(
          'Постоянная связь нужна для новых переносов. Её включение не импортирует историю и не создаёт агентов.',
        )}
      </p>
      {grokError ? (
        <p>{t('Состояние связи в этой сессии не загружено. Включить её нельзя.')}</p>
      ) : (
        <>
          <p>
            {t('Получено сообщений:')} {connector?.arrived.length ?? 0} {t('· материалов:')}{' '}
            {connector?.assets.length ?? 0}
          </p>
          <div className="settings-card__actions">
            <Button disabled={action.running !== null || link !== undefined} onClick={connect}>
              {action.running === 'connector' && <Spinner />}
              {t('Включить связь')}
            </Button>
            {link && (
              <a
                className="button button--ghost button--md"
                href={link.url}
                target="_blank"
                rel="noopener noreferrer"
              >
                {t('Открыть Grok Bot')}
              </a>
            )}
          </div>
        </>
      )}
    </section>
  );
}
