/*
 * Shows the outcome of an action in one line: a danger message interrupts screen readers as an
 * alert, a success message waits as a status.
 */
import './AutomationStatusMessage.css';

export interface AutomationStatus {
  tone: 'success' | 'danger';
  text: string;
}

export function AutomationStatusMessage({ message }: { message: AutomationStatus | null }) {
  if (!message) return null;
  return (
    <p
      className={`mem590-status mem590-status--${message.tone}`}
      role={message.tone === 'danger' ? 'alert' : 'status'}
      data-auto590-msg={message.tone}
    >
      {message.text}
    </p>
  );
}
