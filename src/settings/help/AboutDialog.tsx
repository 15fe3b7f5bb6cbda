/*
 * Builds the modal with the product name, the version line and the buttons that unfold legal texts
 * beneath them. One state value holds the name of the unfolded document or null, so at most one
 * text is visible. A click passes through `toggle` into that state, and the state decides both the
 * `aria-expanded` flags and what is rendered under the buttons.
 */
import { Suspense, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { BrandMark } from '../../shell/kit/BrandMark';
import { Button } from '../../shell/kit/Button';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { Skeleton } from '../../shell/kit/Skeleton';
import type { LegalDocumentName } from './LegalDocument';
import { readVersionInfo, versionLine } from './version';
import './help.css';

/**
 * The viewer is imported on first render, which happens once a document is opened, so the skeleton
 * stands in until its module has arrived.
 */
const LegalDocument = lazyNamed(() => import('./LegalDocument'), 'LegalDocument');

/**
 * Button texts are document names and are shown without `t`. The `notices` entry shares its state
 * with the larger button above the row, so both report themselves as expanded together.
 */
const documents: [name: LegalDocumentName, button: string][] = [
  ['licence', 'LICENSE'],
  ['notices', 'THIRD_PARTY_NOTICES'],
  ['apache', 'Apache 2.0'],
  ['lgpl', 'LGPL-2.1'],
];

/** Shows the version, the licence and the open-source notices. */
export function AboutDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const [open, setOpen] = useState<LegalDocumentName | null>(null);
  // With `notices` open, a click on `apache` switches to `apache`, and a second click on `apache`
  // gives null and folds the text away.
  const toggle = (name: LegalDocumentName) => setOpen(open === name ? null : name);
  return (
    <AppModal title={t('О Tolva')} className="decision460-modal about-modal" onClose={onClose}>
      <div className="help-page">
        <div className="about-brand">
          <BrandMark />
          <div>
            <h3>Tolva</h3>
            <p>{t('Ваш личный центр ассистентов, моделей и устройств.')}</p>
          </div>
        </div>
        <dl className="about-version" data-about-version573="">
          <dt>{t('Версия Web Shell')}</dt>
          <dd>{versionLine(readVersionInfo())}</dd>
        </dl>
        <section className="help-page" aria-labelledby="about-legal">
          <span className="eyebrow">{t('Лицензии')}</span>
          <h3 id="about-legal">{t('Лицензии и уведомления')}</h3>
          <p>{t('Юридические тексты собраны здесь, отдельно от основного интерфейса.')}</p>
          <div className="about-documents">
            <Button aria-expanded={open === 'notices'} onClick={() => toggle('notices')}>
              {t('Уведомления об открытом ПО')}
            </Button>
          </div>
          <div className="about-documents">
            {documents.map(([name, button]) => (
              <Button
                key={name}
                size="sm"
                aria-expanded={open === name}
                onClick={() => toggle(name)}
              >
                {button}
              </Button>
            ))}
          </div>
        </section>
        {open && (
          <Suspense fallback={<Skeleton label={t('Загружаем…')} />}>
            <LegalDocument key={open} name={open} onClose={() => setOpen(null)} />
          </Suspense>
        )}
      </div>
    </AppModal>
  );
}
