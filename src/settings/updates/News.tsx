import { ExternalLink, Handshake, type LucideIcon, Rocket, ShieldCheck } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { Announcement, NewsChannel } from '../../engine/records/updates';
import { formatTime } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { Switch } from '../../shell/kit/Switch';
import { useStore } from '../../shell/kit/useStore';
import { feedChannels } from './channels';
import { claimPartnerImpression } from './partnerImpression';

interface Channel {
  id: NewsChannel;
  label: string;
  /** What its cards are marked with, where that differs. */
  mark?: string;
  line: string;
  /** None for what cannot be switched off. */
  choice?: string;
  Icon: LucideIcon;
}

const channels: Channel[] = [
  {
    id: 'security',
    label: 'Безопасность',
    line: 'Канал безопасности нельзя отключить',
    Icon: ShieldCheck,
  },
  {
    id: 'product',
    label: 'Продукт',
    line: 'Tolva · Релизы',
    choice: 'Показывать новости продукта',
    Icon: Rocket,
  },
  {
    id: 'partner',
    label: 'Партнёры',
    mark: 'Партнёр',
    line: 'Партнёрские новости: не чаще одного в 7 дней',
    choice: 'Показывать новости партнёров',
    Icon: Handshake,
  },
];

/** The one card of a partner that this window may show, once it was allowed. */
function usePartnerCard(cards: Announcement[], isOn: boolean): string | null {
  const newest = isOn ? cards.find(({ channel }) => channel === 'partner')?.id : undefined;
  const [granted, setGranted] = useState<string | null>(null);
  useEffect(() => {
    if (!newest || newest === granted) return;
    void claimPartnerImpression(newest).then((isGranted) => isGranted && setGranted(newest));
  }, [newest, granted]);
  return newest === granted ? granted : null;
}

function Card({ card }: { card: Announcement }) {
  const { t } = useI18n();
  const { channel, title, bullets, startsAt, url } = card;
  const found = channels.find(({ id }) => id === channel);
  if (!found) return null;
  const { Icon, label, mark = label } = found;
  return (
    <article className="updates473__card" data-feed-channel={channel}>
      <small>
        <Icon size={14} aria-hidden="true" />
        {t(mark)} ·{' '}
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
  const chosen = useStore(feedChannels, (state) => state);
  const partnerId = usePartnerCard(cards, chosen.partner);
  const shown = cards.filter(
    ({ id, channel }) => chosen[channel] && (channel !== 'partner' || id === partnerId),
  );
  return (
    <section className="updates473__part">
      <h2>{t('Новости Tolva')}</h2>
      <p>{t('Текст и Markdown показываются без HTML и JavaScript.')}</p>
      <span className="eyebrow">{t('Каналы')}</span>
      <div className="rows">
        {channels.map(({ id, label, line, choice, Icon }) => (
          <Row
            key={id}
            mark={<Icon aria-hidden="true" />}
            title={t(label)}
            isMultiline
            aside={!choice && <Pill tone="muted">{t('Всегда включён')}</Pill>}
            note={t(line)}
            actions={
              choice && (
                <Switch
                  label={t(choice)}
                  checked={chosen[id]}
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
      {shown.map((card) => (
        <Card key={card.id} card={card} />
      ))}
      {shown.length === 0 && (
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
