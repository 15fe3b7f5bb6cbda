/*
 * Renders the lines that shareCardLines derives from the share contents as a labelled list, with a
 * check or a minus before each. Whether a line counts as excluded is read from its translation key
 * alone, so the icon and the data attribute follow from the same test.
 */
import { Check, Minus } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { type ShareContents, shareCardLines } from '../shareContents';
import './SharedContentsList.css';

interface SharedContentsListProps {
  contents: ShareContents;
  /** The screen that shows the list. */
  place: 'invite' | 'connected' | 'profile';
}

/**
 * The pattern is anchored at both ends: seq81.card_history_fresh gets the minus, while a key such
 * as seq81.card_history_full would get the check.
 */
const isExcluded = (key: string) =>
  key.endsWith('_off') || /^seq81\.card_history_(fresh|profile)$/.test(key);

/** Lists what the share includes, and what it does not. */
export function SharedContentsList({ contents, place }: SharedContentsListProps) {
  const { t } = useI18n();
  const lines = shareCardLines(contents);
  if (lines.length === 0) return null;
  return (
    <ul
      className="r19-rights seq81-what-list"
      aria-label={t('seq81.card_what')}
      data-seq81-invite-what={place}
    >
      {lines.map(({ key, values, kind }) => {
        const Icon = isExcluded(key) ? Minus : Check;
        return (
          <li
            key={kind}
            data-seq81-what-line={kind}
            data-seq81-what-on={isExcluded(key) ? '0' : '1'}
          >
            <Icon aria-hidden="true" />
            {t(key, values)}
          </li>
        );
      })}
    </ul>
  );
}
