/*
 * Builds the profile card of a shared bot from its share details, and renders nothing for a bot
 * without them. The main split is whether the bot's selected model is still served by the sponsor.
 * If so, the card names the provider and the model. If not, it says that the guest's own provider
 * is in use and may offer a way back to the sponsor's model. The rows for the limit, the reserved
 * part and the end date appear on both paths, each only when the share has that value.
 */
import { Lock } from 'lucide-react';
import type { ReactNode } from 'react';
import type { Bot } from '../../engine/records/types';
import { formatTime } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { formatLimit, limitPeriodText } from '../limitTexts';
import { sharedBotFor, sponsorProviderText } from '../sharedBots';
import { getSponsorSelection, sponsoredModelLabel } from './grantModels';
import { SharedBotBadge } from './SharedBotBadge';
import { SharedContentsList } from './SharedContentsList';
import { SharedLimitMeter } from './SharedLimitMeter';
import { useShareDetails } from './useShareDetails';
import './SharedBotProfileCard.css';

/**
 * Allows only attribute names that start with "data-", since Fact spreads the object straight onto
 * its element.
 */
type DataAttributes = Record<`data-${string}`, string>;

/**
 * One name and value pair of the list. The wrapping div keeps the two together and carries the
 * data attributes.
 */
function Fact({
  name,
  dataAttributes,
  children,
}: {
  name: string;
  dataAttributes?: DataAttributes;
  children: ReactNode;
}) {
  return (
    <div {...dataAttributes}>
      <dt>{name}</dt>
      <dd>{children}</dd>
    </div>
  );
}

/** Shows who shares the bot, who pays for it, and what the share includes. */
export function SharedBotProfileCard({ bot }: { bot: Bot }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const instances = useStore(engine, (state) => state.instances);
  const share = useShareDetails(bot);
  // Has to stay below the hooks, because React needs them to run in the same order on each render.
  if (!share) return null;
  const { kind, limit, endsAt, contents } = share;
  // Null means that the selected model does not run on the share. This looks at the bot's own
  // selection, whereas the dock prefers the model of the open thread, so the two can differ.
  const isSponsored = sharedBotFor(bot, instances, bot.modelSelection?.instanceId) !== null;
  // Used only on the path with the guest's own provider. Without a selection to return to, the
  // button is left out. A click saves the selection for the bot's main thread.
  const sponsorSelection = getSponsorSelection(share);
  // For a managed pool the provider row shows a general pool text instead of the name of one
  // provider.
  const isPool = contents?.routing === 'managed_pool';
  // False on the guest's own model, which removes the row, so the sponsor's model is not shown as
  // the one in use. Otherwise the label for the current selection comes first, and the model named
  // in the contents is the fallback.
  const model = isSponsored && (sponsoredModelLabel(share, bot.modelSelection) ?? contents?.model);
  // Shown inside the limit row, so a period appears only when the limit itself can be formatted.
  const period = limitPeriodText(limit?.period);
  // The checks on `stopPct` and `endsAt` test for a number and for null rather than for
  // truthiness, so a value of 0 still gets its row. The contents list receives a copy without
  // routing, provider and model, which have their own rows above, and the share itself stays
  // unchanged.
  return (
    <section
      className="iux-shared-card"
      aria-label={t('iux.shared_card_title')}
      data-iux-shared-card={kind}
    >
      <SharedBotBadge bot={bot} />
      <dl>
        {isSponsored ? (
          <Fact
            name={t('iux.provider')}
            dataAttributes={isPool ? { 'data-seq81-profile-provider': 'pool' } : {}}
          >
            <Lock aria-hidden="true" />
            {isPool ? t('seq81.card_pool') : sponsorProviderText(share)}
          </Fact>
        ) : (
          <Fact name={t('iux.provider')} dataAttributes={{ 'data-iux-provider-own': '' }}>
            {t('iux.provider_own')}
            {sponsorSelection && (
              <Button
                size="sm"
                onClick={() => engine.saveModel(bot.id, getMainThreadId(bot), sponsorSelection)}
              >
                {t('Вернуться на модель спонсора')}
              </Button>
            )}
          </Fact>
        )}
        {model && (
          <Fact name={t('seq81.model_row')} dataAttributes={{ 'data-seq81-profile-model': '' }}>
            {model}
          </Fact>
        )}
        {formatLimit(limit) && (
          <Fact name={t('iux.limit')}>
            <SharedLimitMeter bot={bot} place="profile" />
            {period && <span data-seq85-profile-period="">{period}</span>}
          </Fact>
        )}
        {typeof limit?.stopPct === 'number' && (
          <Fact name={t('seq85.stop_row_guest')} dataAttributes={{ 'data-seq85-profile-stop': '' }}>
            {t('seq85.card_stop', { value0: limit.stopPct })}
          </Fact>
        )}
        {endsAt !== null && (
          <Fact name={t('Срок доступа')}>
            {t('до {value0}', { value0: formatTime(endsAt, { dateStyle: 'long' }) })}
          </Fact>
        )}
      </dl>
      {contents && (
        <SharedContentsList
          contents={{ ...contents, routing: '', provider: '', model: '' }}
          place="profile"
        />
      )}
    </section>
  );
}
