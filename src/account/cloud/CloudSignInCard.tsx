import { useEffect, useState } from 'react';
import { readPendingEmailCode, savePendingEmailCode } from './pendingEmailCode';
import { SignInSteps, type SignInStepsProps } from './SignInSteps';
import './CloudSignInCard.css';

/** Signs in with an e-mail address and the code that is sent to it. */
export function CloudSignInCard(
  props: Pick<SignInStepsProps, 'invite' | 'isInLog' | 'onConnected' | 'onNoInvite'>,
) {
  const [email, setEmail] = useState(() => readPendingEmailCode()?.email ?? '');
  // Remounts the form when the user changes the address, so that responses for the old address
  // are ignored.
  const [attempt, setAttempt] = useState(0);
  // The pending code is no longer needed after another sign-in method or on another page.
  useEffect(() => () => savePendingEmailCode(null), []);
  return (
    <SignInSteps
      key={attempt}
      {...props}
      email={email}
      hasChangedEmail={attempt > 0}
      onEmail={setEmail}
      onChangeEmail={() => {
        savePendingEmailCode(null);
        setAttempt(attempt + 1);
      }}
    />
  );
}
