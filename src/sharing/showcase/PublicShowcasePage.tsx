/*
 * Shows the showcase as a page of its own, with a top bar, the list and the page of one bot. The
 * `slug` state decides what is visible, with null meaning the list, and it is kept in step with
 * the address in both directions: `navigate` writes to the history, and the `popstate` listener
 * reads it back. The document title follows too, set here for the list and through `onTitle` for a
 * bot.
 */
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

/**
 * The list passes a task to `onCreateBot`, but this function ignores it and just opens the start
 * page.
 */
const signIn = () => window.location.assign('/');

/** The public showcase, which needs no account and has its own address. */
export function PublicShowcasePage({ slug: initialSlug }: { slug: string | null }) {
  const { t } = useI18n();
  const theme = useThemePreference();
  const [slug, setSlug] = useState(initialSlug);
  const [opened, setOpened] = useState<CatalogListing | null>(null);
  // The list stays mounted behind the page of a bot, so that it keeps its search.
  const [isListMounted, setIsListMounted] = useState(!slug);
  // Mounts the list on the first visit to it, so opening a bot's address directly does not mount
  // it. React repeats the render at once, and the flag then keeps the condition false.
  if (!slug && !isListMounted) setIsListMounted(true);
  const page = useRef<HTMLDivElement>(null);
  // Kept stable with `useCallback`, because the effect below and the one in `ListingPage` depend
  // on it and would otherwise run after each render.
  const showTitle = useCallback((title: string) => {
    document.title = `${title} · ${PRODUCT}`;
  }, []);
  const listTitle = t('Витрина ботов');

  useEffect(() => {
    if (!slug) showTitle(listTitle);
  }, [slug, listTitle, showTitle]);

  useEffect(() => {
    const root = document.documentElement;
    // Marks the root element while this page is mounted, so that styles outside this component can
    // react to it. The cleanup removes the mark.
    root.dataset.r19Public = '1';
    const updateFromAddress = () => {
      // When `popstate` fires, the address has already changed, so the view is derived from it.
      // Calling `navigate` here would add a new entry and cut off the way forward. An address of
      // another kind shows the list.
      const route = parseSharingPath(window.location);
      setSlug(route?.kind === 'bots' ? route.slug : null);
    };
    window.addEventListener('popstate', updateFromAddress);
    return () => {
      delete root.dataset.r19Public;
      window.removeEventListener('popstate', updateFromAddress);
    };
  }, []);

  const navigate = (next: string | null) => {
    // `pushState` does not fire `popstate`, so the state has to be set by hand. It comes before
    // the history call and does not depend on its success. For example, `navigate('abc')` shows
    // that bot under `/bots/abc`, and `navigate(null)` shows the list under `/bots`.
    setSlug(next);
    try {
      window.history.pushState(null, '', next ? `/bots/${next}` : '/bots');
    } catch {
      // The browser may refuse to add a history entry. The page works without it.
    }
    // The list and the bot page share this element, so without a reset the new view would keep the
    // scroll position of the old one.
    page.current?.scrollTo?.(0, 0);
  };
  return (
    <div ref={page} className="r19-public" data-r19-public="" data-theme-resolved={theme.resolved}>
      <PublicTopBar theme={theme} onList={() => navigate(null)} hasBack={slug !== null} />
      <main>
        {slug && (
          <ListingPage
            slug={slug}
            known={opened}
            onTitle={showTitle}
            onList={() => navigate(null)}
          />
        )}
        {isListMounted && (
          <div hidden={slug !== null}>
            <h1 className="r19-public__title">{listTitle}</h1>
            <ShowcaseList
              onOpenListing={(next, listing) => {
                // Lets `ListingPage` show the listing from the list while the complete one loads.
                setOpened(listing);
                navigate(next);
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
  /** True on the page of a bot. */
  hasBack: boolean;
  onList: () => void;
}

function PublicTopBar({ theme, hasBack, onList }: PublicTopBarProps) {
  const { t, language, setLanguage } = useI18n();
  const { resolved, setPreference } = theme;
  const [hasIcon, setHasIcon] = useState(true);
  // The button shows the language it switches to: `EN` while the page is in Russian, `RU`
  // otherwise.
  const otherLanguage = language === 'ru' ? 'en' : 'ru';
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
          // Lets the browser open the link in a new tab or window.
          if (event.metaKey || event.ctrlKey || event.shiftKey) return;
          // A plain click switches to the list in place. Following the link would reload the page
          // and lose the search that the mounted list keeps.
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
          onClick={() => setLanguage(otherLanguage)}
        >
          {otherLanguage.toUpperCase()}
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
