import { ArrowLeft, Moon, Sun } from 'lucide-react';
import { useCallback, useEffect, useRef, useState } from 'react';
import type { CatalogListing } from '../../engine/records/listing';
import { useI18n } from '../../i18n/I18nProvider';
import { parseSharingPath } from '../../shell/device/sharingLinks';
import { ToolButton } from '../../shell/kit/ToolButton';
import type { ThemeChoice } from '../../shell/screens/useWorkspace';
import { useThemePreference } from '../../shell/theme/useThemePreference';
import { SharingToastHost } from '../SharingToastHost';
import { ListingPage } from './ListingPage';
import { ShowcaseList } from './ShowcaseList';
import './PublicShowcasePage.css';

const PRODUCT = 'Tolva';

const signIn = () => window.location.assign('/');

/** The showcase for everybody, at an address that can be shared. It needs no account. */
export function PublicShowcasePage({ slug: first }: { slug: string | null }) {
  const { t } = useI18n();
  const theme = useThemePreference();
  const [slug, setSlug] = useState(first);
  const [opened, setOpened] = useState<CatalogListing | null>(null);
  // The list keeps its search behind the page of a bot.
  const [hasList, setHasList] = useState(!slug);
  if (!slug && !hasList) setHasList(true);
  const page = useRef<HTMLDivElement>(null);
  const showTitle = useCallback((title: string) => {
    document.title = `${title} · ${PRODUCT}`;
  }, []);
  const listTitle = t('Витрина ботов');

  useEffect(() => {
    if (!slug) showTitle(listTitle);
  }, [slug, listTitle, showTitle]);

  useEffect(() => {
    const root = document.documentElement;
    root.dataset.r19Public = '1';
    const follow = () => {
      const route = parseSharingPath(window.location);
      setSlug(route?.kind === 'bots' ? route.slug : null);
    };
    window.addEventListener('popstate', follow);
    return () => {
      delete root.dataset.r19Public;
      window.removeEventListener('popstate', follow);
    };
  }, []);

  const go = (next: string | null) => {
    setSlug(next);
    try {
      window.history.pushState(null, '', next ? `/bots/${next}` : '/bots');
    } catch {
      // The page shows it all the same.
    }
    page.current?.scrollTo?.(0, 0);
  };
  return (
    <div ref={page} className="r19-public" data-r19-public="" data-theme-resolved={theme.resolved}>
      <PublicTopBar theme={theme} onList={() => go(null)} hasBack={slug !== null} />
      <main>
        {slug && (
          <ListingPage slug={slug} known={opened} onTitle={showTitle} onList={() => go(null)} />
        )}
        {hasList && (
          <div hidden={slug !== null}>
            <h1 className="r19-public__title">{listTitle}</h1>
            <ShowcaseList
              onOpenListing={(next, listing) => {
                setOpened(listing);
                go(next);
              }}
              onCreateBot={signIn}
            />
          </div>
        )}
      </main>
      <SharingToastHost />
    </div>
  );
}

interface PublicTopBarProps {
  theme: ThemeChoice;
  /** On the page of a bot. */
  hasBack: boolean;
  onList: () => void;
}

function PublicTopBar({ theme, hasBack, onList }: PublicTopBarProps) {
  const { t, language, setLanguage } = useI18n();
  const { resolved, setPreference } = theme;
  const [hasIcon, setHasIcon] = useState(true);
  const other = language === 'ru' ? 'en' : 'ru';
  return (
    <header className="r19-public__bar">
      {hasBack ? (
        <ToolButton
          className="r18-round"
          icon={ArrowLeft}
          label={t('Витрина ботов')}
          data-r19-public-back=""
          onClick={onList}
        />
      ) : (
        <span />
      )}
      <a
        className="r19-public__brand"
        href="/bots"
        onClick={(event) => {
          // A new tab opens as the reader wishes.
          if (event.metaKey || event.ctrlKey || event.shiftKey) return;
          event.preventDefault();
          onList();
        }}
      >
        {hasIcon && (
          <img src="/favicon.svg" alt="" width={24} height={24} onError={() => setHasIcon(false)} />
        )}
        <strong>{PRODUCT}</strong>
      </a>
      <div className="r19-public__tools">
        <button
          type="button"
          className="r18-round"
          aria-label={t('Язык')}
          title={t('Язык')}
          data-r19-public-lang=""
          onClick={() => setLanguage(other)}
        >
          {other.toUpperCase()}
        </button>
        <ToolButton
          className="r18-round"
          icon={resolved === 'dark' ? Sun : Moon}
          label={t('Тема')}
          onClick={() => setPreference(resolved === 'dark' ? 'light' : 'dark')}
        />
        <a className="button button--secondary button--sm" href="/" data-r19-public-signin="">
          {t('Войти')}
        </a>
      </div>
    </header>
  );
}
