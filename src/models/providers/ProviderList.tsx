/*
 * Draws one row per provider with its mark, a note on its models, a readiness pill and one button.
 * Readiness is computed anew for each row from the instance, so the component holds no state of
 * its own. The button hands the whole instance to onOpen, whether it is to be managed or
 * connected.
 */
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { instanceModelOptions, isInstanceReady } from '../instances';
import { ProviderMark } from './ProviderMark';
import { readinessText } from './readinessText';

/**
 * Rows appear in the order of this array, which is neither sorted nor filtered here. Each
 * instanceId has to be unique, because it is the key of its row.
 */
interface ProviderListProps {
  instances: ProviderInstance[];
  onOpen: (instance: ProviderInstance) => void;
}

export function ProviderList({ instances, onOpen }: ProviderListProps) {
  const { t } = useI18n();
  const describe = (instance: ProviderInstance) => {
    const count = instance.models.options.length;
    // With 12 catalogue options the note gives the number 12. With none it shows the id of the
    // first entry from instanceModelOptions, and if that is missing or empty too, a hint that the
    // catalogue appears after connecting.
    const models =
      count > 0
        ? t('Моделей в каталоге: {value0}', { value0: count })
        : instanceModelOptions(instance)[0]?.id || t('Каталог появится после подключения');
    return instance.readOnly ? `${models} · ${t('Только чтение')}` : models;
  };
  // Explains why an account no longer answers. Accounts that were never connected need no
  // explanation.
  const getProblem = (instance: ProviderInstance) =>
    !isInstanceReady(instance) &&
    (instance.url || instance.models.options.length > 0) &&
    instance.reason;
  return (
    <ul className="rows rows--plain">
      {instances.map((instance) => {
        // One value drives the pill's tone, the button's variant and its label, so these cannot
        // disagree within a row.
        const isReady = isInstanceReady(instance);
        const name = instance.displayName;
        return (
          <Row
            as="li"
            key={instance.instanceId}
            className="provider-row"
            mark={<ProviderMark instance={instance} />}
            title={<strong>{name}</strong>}
            note={describe(instance)}
            facts={getProblem(instance)}
            end={
              <Pill tone={isReady ? 'success' : 'warning'}>
                <i className="provider-dot" />
                {t(readinessText(instance))}
              </Pill>
            }
            actions={
              <Button
                size="sm"
                variant={isReady ? 'secondary' : 'primary'}
                aria-label={`${isReady ? t('Управлять') : t('Подключить')}: ${name}`}
                onClick={() => onOpen(instance)}
              >
                {isReady ? t('Управлять') : t('Подключить')}
              </Button>
            }
          />
        );
      })}
    </ul>
  );
}
