/*
 * Adds to a message the extra parts it carries: a widget, an HTML card, a sign-in or a request for
 * a secret. The checks are independent, so one message can show several, in this fixed order.
 */
import type { Message } from '../../engine/records/types';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { SecretRequestCard } from './SecretRequestCard';
import { SignInCard } from './SignInCard';

/**
 * Loaded on first use, so a chat without widgets does not fetch this code.
 */
const InteractiveWidget = lazyNamed(
  () => import('./widgets/InteractiveWidget'),
  'InteractiveWidget',
);
const HtmlCard = lazyNamed(() => import('../../content/sandbox/HtmlCard'), 'HtmlCard');

export function MessageExtras({ message }: { message: Message }) {
  const { widget, html, signIn, secret } = message;
  return (
    <>
      {widget && <InteractiveWidget message={message} />}
      {html && <HtmlCard payload={html} />}
      {signIn && <SignInCard message={message} />}
      {secret && <SecretRequestCard message={message} />}
    </>
  );
}
