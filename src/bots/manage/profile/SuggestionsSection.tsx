import { useState } from 'react';
import { emitPageEvent } from '../../../engine/pageEvents';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { ProfileSection } from './ProfileSection';

/** Something to begin with: it waits in the chat, ready to be sent. */
export function SuggestionsSection({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const [areShown, setShown] = useState(true);
  const prompts = [t('Составь план на сегодня'), t('Собери материалы по теме')];
  return (
    <ProfileSection
      title={t('Попробуйте спросить')}
      action={
        <Button
          variant="ghost"
          size="sm"
          aria-expanded={areShown}
          onClick={() => setShown(!areShown)}
        >
          {areShown ? t('Скрыть подсказки') : t('Показать подсказки')}
        </Button>
      }
    >
      {areShown && (
        <div className="bot-profile-prompts">
          {prompts.map((prompt) => (
            <Button
              key={prompt}
              onClick={() => {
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
