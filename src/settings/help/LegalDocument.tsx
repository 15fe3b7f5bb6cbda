/*
 * Looks up a legal text by name and shows it in a scrollable section with a close button. The
 * texts are imported as strings, so they arrive with this module and need no further request.
 */
import notices from 'virtual:notices';
import { X } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { IconButton } from '../../shell/kit/IconButton';
import apache from './licences/apache-2.0.txt?raw';
import lgpl from './licences/lgpl-2.1.txt?raw';
import licence from './licences/tolva.txt?raw';

const documents = {
  licence: { label: 'LICENSE', text: licence },
  notices: { label: 'THIRD_PARTY_NOTICES', text: notices },
  apache: { label: 'Apache License 2.0', text: apache },
  lgpl: { label: 'GNU LGPL-2.1', text: lgpl },
};

/**
 * Derived from the table, so a new entry there extends the accepted names, and a name without a
 * text does not compile.
 */
export type LegalDocumentName = keyof typeof documents;

interface LegalDocumentProps {
  name: LegalDocumentName;
  onClose: () => void;
}

export function LegalDocument({ name, onClose }: LegalDocumentProps) {
  const { t } = useI18n();
  // The label serves as both the heading and the accessible name of the section.
  const { label, text } = documents[name];
  return (
    <section className="legal-document" aria-label={label}>
      <header>
        <strong>{label}</strong>
        <IconButton label={t('Закрыть документ')} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling text must be reachable by keyboard */}
      <pre tabIndex={0}>{text}</pre>
    </section>
  );
}
