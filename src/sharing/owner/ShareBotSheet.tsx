/*
 * Lets an owner set up and create an invite link for a bot, or explains why that is not possible.
 * The outer sheet finds the bot and checks the rights; the inner one owns the form. On each render
 * a plan is built from the form, the bot and the model accounts, and the steps, the summary and
 * the create button all read that plan. Steps write back through one change function, which starts
 * the next round. Once a link exists, the footer button copies it again instead of creating
 * another.
 */
import { useEffect, useState } from 'react';
import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { emitPageEvent, type SharingViewRequest } from '../../engine/pageEvents';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { reveal } from '../../shell/kit/reveal';
import { SheetLayer } from '../../shell/kit/SheetLayer';
import { SheetTopBar } from '../../shell/kit/SheetTopBar';
import { selectText } from '../../shell/kit/selectText';
import { useStore } from '../../shell/kit/useStore';
import { isLimitedDevice } from '../../shell/screens/missingRights';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { copyLink } from '../copyLink';
import { ShareActions } from '../ShareActions';
import { SharingNotice } from '../SharingNotice';
import { SignInCodeNotice } from '../SignInCodeNotice';
import { useShareableLink } from '../shareableLink';
import { canShare } from '../shareBot';
import { AdvancedStep } from './AdvancedStep';
import { ChatLink } from './ChatLink';
import { ContentsStep } from './ContentsStep';
import { HistoryNote } from './HistoryNote';
import { LimitsStep } from './LimitsStep';
import { PublicationNote } from './PublicationNote';
import { SponsorStep } from './SponsorStep';
import { applyPreset, emptyForm, type ShareForm } from './shareForm';
import {
  buildSharePlan,
  findMissingModelReason,
  type SharePlan,
  type SheetPartProps,
} from './sharePlan';
import { summarizeShare } from './summarizeShare';
import { TierPicker } from './TierPicker';
import { type CreatedInvite, useCreateInvite } from './useCreateInvite';
import { useSubscriptions } from './useSubscriptions';
import './ShareBotSheet.css';

/**
 * Both the button beside the tiers and the one below a created link use this. It sends an event
 * and does not call onClose itself.
 */
const openConsole = () => emitPageEvent('tolva:r19', { view: 'access' });

interface ShareBotSheetProps {
  request: SharingViewRequest;
  onClose: () => void;
}

/** Creates invite links that share a bot with other people. */
export function ShareBotSheet({ request, onClose }: ShareBotSheetProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // An id in the request wins over the selected bot. If that id is not among the bots, the result
  // is undefined and the sheet asks for a bot; it does not fall back to the selected one, which
  // could share the wrong bot.
  const bot = useStore(engine, ({ allBots, selectedBot }) =>
    request.botId ? allBots.find(({ id }) => id === request.botId) : selectedBot,
  );
  const isLimited = useStore(engine, isLimitedDevice);
  // Loads the model accounts that the inner sheet reads from the store. The void matters: React
  // takes the return value of an effect as its cleanup, so a returned promise would be wrong here.
  useEffect(() => void engine.loadSection('instances'), [engine]);
  // The hooks above must stay ahead of this early return, so that they run in the same order on
  // each render. The key gives every bot a fresh form and no leftover link when the bot changes
  // while the sheet is open.
  if (bot && canShare(bot) && !isLimited) {
    return <OwnBotSheet key={bot.id} bot={bot} chatUrl={request.chatUrl} onClose={onClose} />;
  }
  // Of the three explanations, the limited device comes first, even if a bot was found. Then comes
  // a bot that cannot be shared, and last the case of no bot at all.
  return (
    <SheetLayer
      label={t('Поделиться ботом')}
      className="r19-layer"
      testId="r19-share"
      onClose={onClose}
    >
      <SheetTopBar title={t('Поделиться ботом')} onClose={onClose} />
      {request.chatUrl && <ChatLink url={request.chatUrl} />}
      <SharingNotice>
        {isLimited
          ? engineErrorText(new EngineError('', 0, 'not_allowed'))
          : t(
              bot
                ? 'Этот бот вам дан на время. Поделиться им может только его автор.'
                : 'Сначала выберите бота, которым хотите поделиться.',
            )}
      </SharingNotice>
    </SheetLayer>
  );
}

interface OwnBotSheetProps {
  bot: Bot;
  chatUrl: string | undefined;
  onClose: () => void;
}

/**
 * Holds the form for one bot and shows the steps once a tier is chosen. The parent has already
 * checked that this bot can be shared from this device.
 */
function OwnBotSheet({ bot, chatUrl, onClose }: OwnBotSheetProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const instances = useStore(engine, (state) => state.instances);
  const [form, setForm] = useState(emptyForm);
  // Derived anew on each render and not stored, so the plan cannot lag behind the form or the list
  // of accounts.
  const plan = buildSharePlan(form, bot, instances);
  // The flag is false until a tier is chosen, which is also when the steps that use these accounts
  // appear.
  const payingAccounts = useSubscriptions(instances, form.preset !== null);
  const invite = useCreateInvite(bot, form, plan);
  const { create, isCreating, canCreate, error, created } = invite;
  // Merges into the latest form, not the one of this render, so two changes in a row do not undo
  // each other. Fields that are not passed keep their values.
  const change = (fields: Partial<ShareForm>) => setForm((before) => ({ ...before, ...fields }));
  const stepProps = { botId: bot.id, form, plan, payingAccounts, change };
  const title = t('Поделиться ботом {value0}', { value0: bot.name });

  // While a request runs, the label changes; whether the button can be pressed depends on
  // canCreate alone. After success the create action is gone until the invite is reset.
  const footer = created ? (
    <Button variant="primary" data-r19-copy-again="" onClick={() => copyLink(created.link)}>
      {t('Скопировать ещё раз')}
    </Button>
  ) : (
    <Button variant="primary" disabled={!canCreate} data-r19-create-invite="" onClick={create}>
      {t(isCreating ? 'Создаём…' : 'Создать и скопировать ссылку')}
    </Button>
  );
  return (
    <SheetLayer
      label={title}
      className="r19-layer"
      testId="r19-share"
      onClose={onClose}
      keepsInput
      footer={
        <div className="share-footer">
          <ShareObstacle plan={plan} />
          {!created && <ShareSummary form={form} plan={plan} />}
          {footer}
        </div>
      }
    >
      <SheetTopBar title={title} onClose={onClose} />
      <div className="share-form">
        {chatUrl && <ChatLink url={chatUrl} />}
        <section className="r18-group">
          <div className="share-who">
            <h3 className="r18-group__title">{t('1 · Кому вы даёте бота')}</h3>
            {/* Owners also open this sheet to see who uses the bot. */}
            <Button variant="ghost" size="sm" onClick={openConsole}>
              {t('Коды и доступы')}
            </Button>
          </div>
          <TierPicker
            tier={form.preset?.id}
            onPick={(preset) => {
              // An explicit reset, so that pressing the tier that is already selected clears the
              // created link too, whatever the preset changes in the form.
              invite.reset();
              setForm((before) => applyPreset(before, preset));
            }}
          />
        </section>
        <SignInCodeNotice />
        {form.preset && (
          <>
            <LimitsStep {...stepProps} />
            <ContentsStep {...stepProps} />
            {plan.route === 'sponsor' && <SponsorStep {...stepProps} />}
            <HistoryNote form={form} />
            <AdvancedStep {...stepProps} />
          </>
        )}
        {error && (
          <div ref={reveal}>
            <SharingNotice tone="error" testId={error.code}>
              {error.text}
            </SharingNotice>
          </div>
        )}
        {created && form.isPublished && <PublicationNote />}
        {created && <CreatedLink invite={created} botName={bot.name} />}
      </div>
    </SheetLayer>
  );
}

/** Shows the new invite link. Scrolls it into view, because it is below a long form. */
function CreatedLink({ invite, botName }: { invite: CreatedInvite; botName: string }) {
  const { t } = useI18n();
  const { code, limit } = invite;
  // The displayed link can differ from the one in the invite and may change later. It also serves
  // as the key of the code element: a new link mounts a new element, so selectText runs again.
  // With the same element and the same ref function, React would not call it a second time.
  const link = useShareableLink(invite.link);
  return (
    <section ref={reveal} className="share-created" data-r19-created="">
      <h3>{t('Ссылка и код')}</h3>
      <code key={link} ref={selectText}>
        {link}
      </code>
      <code>{code}</code>
      {limit && <p data-seq85-created-limit="">{t('seq85.card_limit', { value0: limit })}</p>}
      <ShareActions url={link} code={code} botName={botName} testId="created" />
      <Button variant="ghost" data-r19-open-console="" onClick={openConsole}>
        {t('Открыть «Коды и доступы»')}
      </Button>
    </section>
  );
}

/** Summarizes what the link will share. Many of the settings are further down, out of view. */
function ShareSummary({ form, plan }: Pick<SheetPartProps, 'form' | 'plan'>) {
  const { t } = useI18n();
  // Nothing is promised while the plan does not allow a link to be created.
  if (!plan.canCreate) return null;
  return (
    <p className="share-summary">
      {t('По этой ссылке: {value0}.', { value0: summarizeShare(form, plan) })}
    </p>
  );
}

/** Explains next to the button why no link can be created yet. */
function ShareObstacle({ plan }: { plan: SharePlan }) {
  const { t } = useI18n();
  // The general reason gets a wording of its own here, which tells the owner to connect a model
  // first. Other reasons are translation keys and are shown as they are.
  const obstacle = findMissingModelReason(plan);
  if (!obstacle) return null;
  return (
    <p className="share-obstacle" role="status">
      {obstacle === 'seq73.no_model_block'
        ? t('Сначала подключите модель: на ней будет работать гость.')
        : t(obstacle)}
    </p>
  );
}
