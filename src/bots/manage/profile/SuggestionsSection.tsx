/*
 * Offers two ready prompts that can be folded away. A click sends the prompt as a page event and
 * then closes the surrounding drawer, so this section needs no access to the chat itself.
 */
import { useState } from 'react';
import { emitPageEvent } from '../../../engine/pageEvents';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { ProfileSection } from './ProfileSection';

/** Suggested prompts. A click inserts the prompt into the chat without sending it. */
export function SuggestionsSection({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const [isExpanded, setExpanded] = useState(true);
  // The translated texts double as React keys, so two prompts must not have the same wording in a
  // language.
  const prompts = [t('Составь план на сегодня'), t('Собери материалы по теме')];
  return (
    <ProfileSection
      title={t('Попробуйте спросить')}
      action={
        <Button
          variant="ghost"
          size="sm"
          aria-expanded={isExpanded}
          onClick={() => setExpanded(!isExpanded)}
        >
          {isExpanded ? t('Скрыть подсказки') : t('Показать подсказки')}
        </Button>
      }
    >
      {isExpanded && (
        <div className="bot-profile-prompts">
          {prompts.map((prompt) => (
            <Button
              key={prompt}
              onClick={() => {
                // The event carries the translated text, so the chat receives the wording that was
                // on the button.
                emitPageEvent('tolva:suggest-prompt', prompt);
                onClose();
              }}
            >
              {prompt}
            </Button>
          ))}
        </div>
      )}
    </ProfileSection>
  );
}
