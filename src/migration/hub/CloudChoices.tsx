import { memo } from 'react';
import { formatTime } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { FilePicker } from '../../shell/kit/FilePicker';
import { Switch } from '../../shell/kit/Switch';
import type { ReviewAgent } from '../service/types';
import { getCards } from './cardSwitches';
import { formatTransferSize } from './cloudFormat';
import type { CloudTransfer } from './useCloudTransfer';

const acceptedArchives = '.zip,application/zip,application/x-zip-compressed';
const dateFormat = { day: 'numeric', month: 'short', year: 'numeric' } as const;

interface CloudChoicesProps {
  transfer: CloudTransfer;
  /** Undefined if a newer export no longer contains the agent. */
  agent: ReviewAgent | undefined;
}

interface ChatRowProps {
  thread: ReviewAgent['archive_threads'][number];
  isChosen: boolean;
  setThreadIds: CloudTransfer['setThreadIds'];
}

/** Memoized, because there may be thousands of chats. A click then renders only its own row. */
const ChatRow = memo(function ChatRow({ thread, isChosen, setThreadIds }: ChatRowProps) {
  const { t, language } = useI18n();
  const { source_thread_id: id, title, message_count, updated_at } = thread;
  const toggle = () =>
    setThreadIds((before) => {
      const next = new Set(before);
      if (!next.delete(id)) next.add(id);
      return next;
    });
  return (
    <li>
      <label className="seq83-check">
        <input type="checkbox" checked={isChosen} onChange={toggle} />
        <span>
          {title}
          <small>
            {t('mig.cloud_chat_meta', {
              value0: message_count.toLocaleString(uiLocale()),
              value1: updated_at
                ? formatTime(updated_at, dateFormat, language === 'ru' ? 'ru-RU' : 'en-GB')
                : '—',
            })}
          </small>
        </span>
      </label>
    </li>
  );
});

export function CloudChoices({ transfer, agent }: CloudChoicesProps) {
  const { t, language } = useI18n();
  const { choice, setThreadIds, running, size, added } = transfer;
  const { threadIds, disabledCardIds } = choice;
  const threads = agent?.archive_threads ?? [];
  const cards = getCards(agent ? [agent] : []).filter(({ key }) => !disabledCardIds.has(key));
  const isBusy = running !== null;
  return (
    <>
      <label className="seq83-check">
        <input
          type="checkbox"
          data-r20a-autofocus=""
          checked={choice.includePassport}
          onChange={({ target }) => transfer.setIncludePassport(target.checked)}
        />
        <span>
          <strong>{t('mig.cloud_passport')}</strong>
          <small>{t('mig.cloud_passport_sub', { value0: cards.length })}</small>
        </span>
      </label>
      <section>
        <div className="seq83-cloud__tools">
          <h3>{t('mig.cloud_chats', { value0: threadIds.size, value1: threads.length })}</h3>
          <Button
            size="sm"
            disabled={threads.length === 0}
            onClick={() => setThreadIds(new Set(threads.map((one) => one.source_thread_id)))}
          >
            {t('mig.cloud_all')}
          </Button>
          <Button size="sm" disabled={threadIds.size === 0} onClick={() => setThreadIds(new Set())}>
            {t('mig.cloud_none')}
          </Button>
        </div>
        {threads.length === 0 && <p>{t('mig.cloud_no_chats')}</p>}
        <ul className="rows seq83-cloud__chats">
          {threads.map((thread) => (
            <ChatRow
              key={thread.source_thread_id}
              thread={thread}
              isChosen={threadIds.has(thread.source_thread_id)}
              setThreadIds={setThreadIds}
            />
          ))}
        </ul>
      </section>
      <p>{t('mig.cloud_quotes_note')}</p>
      {size !== null && (
        <p>{t('mig.cloud_size', { value0: formatTransferSize(size, language) })}</p>
      )}
      <div className="seq83-cloud__auto">
        <div>
          <strong>{t('mig.cloud_auto')}</strong>
          <small>{t('mig.cloud_auto_zip')}</small>
        </div>
        <Switch checked={false} disabled label={t('mig.cloud_auto')} onChange={() => {}} />
      </div>
      <div className="seq83-cloud__topup">
        <FilePicker
          label={t('mig.cloud_topup')}
          accept={acceptedArchives}
          disabled={isBusy}
          onFile={transfer.topUp}
        />
        {running === 'topUp' && <small role="status">{t('mig.reading')}</small>}
        {added && running === null && (
          <small role="status">
            {t('mig.sync_result', { value0: added.added, value1: added.updated })}
          </small>
        )}
      </div>
    </>
  );
}
