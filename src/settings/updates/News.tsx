/*
 * Shows the news channels with their switches, and below them the cards of the enabled channels.
 * The switches write to a stored value that the list subscribes to, so a change shows or hides
 * cards at once. Partner cards must also pass a claim that limits how often they appear, so at
 * most one partner id is let through.
 */
import { ExternalLink, Handshake, type LucideIcon, Rocket, ShieldCheck } from 'lucide-react';
import { useEffect, useState } from 'react';
import { parseRecord } from '../../engine/records/coerce';
import type { Announcement, NewsChannel } from '../../engine/records/updates';
import { storedValue } from '../../engine/storedValue';
import { formatTime } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { Switch } from '../../shell/kit/Switch';
import { useStore } from '../../shell/kit/useStore';
import { claimPartnerImpression } from './partnerImpression';

/** The news channels that the user has enabled. Security news cannot be turned off. */
interface FeedChannels {
  security: true;
  product: boolean;
  partner: boolean;
}

/**
 * Shared by the module and kept under one storage key, so the choice outlives the page.
 */
const feedChannels = storedValue<FeedChannels>({
  key: 'tolva-473-feed-channels-v1',
  initial: { security: true, product: true, partner: true },
  // Only an explicit `false` turns a channel off, so a missing field counts as on. Security is set
  // to true whatever was stored: `{"security":false,"partner":false}` gives security on, product
  // on and partner off.
  read(text) {
    const { product, partner } = parseRecord(text);
    return { security: true, product: product !== false, partner: partner !== false };
  },
  write: JSON.stringify,
});

interface Channel {
  id: NewsChannel;
  label: string;
  /** The label on the channel's cards, if it differs. */
  cardLabel?: string;
  description: string;
  /** Undefined for a channel that cannot be turned off. */
  switchLabel?: string;
  Icon: LucideIcon;
}

/**
 * The rows appear in this order. An entry without `switchLabel` gets the "Всегда включён" pill in
 * place of a switch.
 */
const channels: Channel[] = [
  {
    id: 'security',
    label: 'Безопасность',
    description: 'Канал безопасности нельзя отключить',
    Icon: ShieldCheck,
  },
  {
    id: 'product',
    label: 'Продукт',
    description: 'Tolva · Релизы',
    switchLabel: 'Показывать новости продукта',
    Icon: Rocket,
  },
  {
    id: 'partner',
    label: 'Партнёры',
    cardLabel: 'Партнёр',
    description: 'Партнёрские новости: не чаще одного в 7 дней',
    switchLabel: 'Показывать новости партнёров',
    Icon: Handshake,
  },
];

/** Returns the id of the partner card to show, or null. Only one may be shown within seven days. */
function usePartnerCard(cards: Announcement[], isOn: boolean): string | null {
  // Takes the first partner card in the given order, so the caller's sorting decides which one is
  // offered.
  const newest = isOn ? cards.find(({ channel }) => channel === 'partner')?.id : undefined;
  const [grantedId, setGrantedId] = useState<string | null>(null);
  // Claims an impression when the offered card changes. A refused claim leaves `grantedId` as it
  // was and is not repeated until the offered card changes or the component mounts again.
  useEffect(() => {
    if (!newest || newest === grantedId) return;
    void claimPartnerImpression(newest).then((isGranted) => isGranted && setGrantedId(newest));
  }, [newest, grantedId]);
  // Nothing is shown while a claim is pending. If A was granted and B becomes the first card, A
  // disappears at once and B appears only after its own grant. Turning the channel off hides the
  // card but keeps the grant, so turning it on again needs no new claim for the same card.
  return newest === grantedId ? grantedId : null;
}

function Card({ card }: { card: Announcement }) {
  const { t } = useI18n();
  const { channel, title, bullets, startsAt, url } = card;
  const cardChannel = channels.find(({ id }) => id === channel);
  // A card from a channel that is not in the list has no icon or label and is left out.
  if (!cardChannel) return null;
  // Only the partner channel has its own card label: its row says "Партнёры", its card "Партнёр".
  const { Icon, label, cardLabel = label } = cardChannel;
  return (
    <article className="updates473__card" data-feed-channel={channel}>
      <small>
        <Icon size={14} aria-hidden="true" />
        {t(cardLabel)} ·{' '}
        <time dateTime={new Date(startsAt).toISOString()}>
          {formatTime(startsAt, { day: 'numeric', month: 'short' })}
        </time>
      </small>
      <h3>{title}</h3>
      <ul>
        {bullets.map((text) => (
          <li key={text}>{text}</li>
        ))}
      </ul>
      {url && (
        <a href={url} target="_blank" rel="noopener noreferrer">
          {url}
          <ExternalLink size={13} aria-hidden="true" />
        </a>
      )}
    </article>
  );
}

export function News({ cards, errors }: { cards: Announcement[]; errors: string[] }) {
  const { t } = useI18n();
  const enabledChannels = useStore(feedChannels, (state) => state);
  const partnerId = usePartnerCard(cards, enabledChannels.partner);
  // An enabled partner channel is not enough, the card must also hold the grant. The message for
  // an empty list depends on this result, so it also appears when cards exist but are all hidden.
  const visibleCards = cards.filter(
    ({ id, channel }) => enabledChannels[channel] && (channel !== 'partner' || id === partnerId),
  );
  return (
    <section className="updates473__part">
      <h2>{t('Новости Tolva')}</h2>
      <p>{t('Текст и Markdown показываются без HTML и JavaScript.')}</p>
      <span className="eyebrow">{t('Каналы')}</span>
      <div className="rows">
        {channels.map(({ id, label, description, switchLabel, Icon }) => (
          <Row
            key={id}
            mark={<Icon aria-hidden="true" />}
            title={t(label)}
            isMultiline
            aside={!switchLabel && <Pill tone="muted">{t('Всегда включён')}</Pill>}
            note={t(description)}
            actions={
              switchLabel && (
                <Switch
                  label={t(switchLabel)}
                  checked={enabledChannels[id]}
                  onChange={(isOn) => feedChannels.set({ ...feedChannels.read(), [id]: isOn })}
                />
              )
            }
          />
        ))}
      </div>
      {errors.length > 0 && (
        <p role="status">
          {t('Часть новостей не загрузилась')}: {errors.join(' · ')}
        </p>
      )}
      {visibleCards.map((card) => (
        <Card key={card.id} card={card} />
      ))}
      {visibleCards.length === 0 && (
        <div className="updates473__none">
          <strong>{t('Новостей пока нет')}</strong>
          <p>{t('Новые объявления появятся здесь.')}</p>
        </div>
      )}
      <small>{t('Источники: same-origin /api/announcements и /feed/announcements.json')}</small>
      <small>{t('Подписки сохраняются только в этом браузере.')}</small>
    </section>
  );
}
