// The screens of somebody who isn't signed in. The shell decides when they are shown and where a sign-in leads.
import { type ComponentPropsWithRef, useState } from 'react';
import { useScreenName } from '../../core/screenName';
import { useServices } from '../../core/services';
import { useTranslation } from '../../text';
import { FormAlert } from '../formMessages';
import { AuthFormLayout } from './AuthFormLayout';
import { AuthFrame } from './AuthFrame';
import { EmailSignInForm } from './EmailSignInForm';
import { ForgotPasswordForm } from './ForgotPasswordForm';
import { OneTimeCodePanel } from './OneTimeCodePanel';
import { SignUpForm } from './SignUpForm';
import { SocialSignInButtons } from './SocialSignInButtons';
import { useBrowserSignIn } from './useBrowserSignIn';

type Screen = 'login' | 'signup' | 'forgot';
const NAMES: Record<Screen, string> = {
  login: 'auth.signIn',
  signup: 'auth.signUp',
  forgot: 'auth.forgotPassword',
};

export function AuthScreen({ initialScreen = 'login' }: { initialScreen?: Screen }) {
  const [screen, setScreen] = useState(initialScreen);
  const { t } = useTranslation();
  useScreenName(t(NAMES[screen]));
  const goToSignIn = () => setScreen('login');
  return (
    <AuthFrame>
      {screen === 'login' && <SignIn onSwitch={setScreen} />}
      {screen === 'signup' && <SignUpForm onBack={goToSignIn} />}
      {screen === 'forgot' && <ForgotPasswordForm onBack={goToSignIn} />}
    </AuthFrame>
  );
}

function SignIn({ onSwitch }: { onSwitch(screen: Screen): void }) {
  const { auth } = useServices();
  const { t } = useTranslation();
  const browser = useBrowserSignIn();

  const signIn = async (email: string, password: string) => {
    await browser.reset();
    await auth.signInWithEmail(email, password);
  };

  return (
    <AuthFormLayout
      title={t('auth.signIn')}
      description={t('auth.continueTo')}
      form={
        <EmailSignInForm
          signIn={signIn}
          labels={{
            email: t('auth.email'),
            password: t('auth.password'),
            submit: t('auth.signIn'),
            pending: t('auth.signingIn'),
            invalidEmail: t('auth.invalidEmail'),
            requiredPassword: t('auth.passwordRequired'),
          }}
        />
      }
      navigation={
        <>
          <LinkButton onClick={() => onSwitch('signup')}>{t('auth.signUp')}</LinkButton>
          <span aria-hidden className="text-line-strong">
            |
          </span>
          <LinkButton onClick={() => onSwitch('forgot')}>{t('auth.forgotPassword')}</LinkButton>
        </>
      }
      social={
        <SocialSignInButtons
          google={t('auth.continueWithGoogle')}
          kakao={t('auth.continueWithKakao')}
          onGoogle={() => browser.start('google')}
          onKakao={() => browser.start('kakao')}
          disabled={browser.busy}
        />
      }
      extension={
        <>
          {browser.asksForCode && (
            <OneTimeCodePanel busy={browser.busy} onSubmit={browser.complete} onCancel={browser.reset} />
          )}
          {browser.error && <FormAlert>{browser.error}</FormAlert>}
        </>
      }
    />
  );
}

function LinkButton(props: ComponentPropsWithRef<'button'>) {
  return (
    <button
      type="button"
      {...props}
      className="rounded-sm font-semibold underline-offset-4 hover:text-ink hover:underline"
    />
  );
}
