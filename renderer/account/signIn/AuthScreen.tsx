// The screens of somebody who isn't signed in. The shell decides when they are shown and where a sign-in leads.
import { type ComponentPropsWithRef, type ReactNode, useState } from 'react';
import { useScreenName } from '../../core/screenName';
import { useServices } from '../../core/services';
import { useTranslation } from '../../text';
import { Image, sharedAssetPaths } from '../../ui';
import { FormAlert } from '../formMessages';
import { EmailSignInForm } from './EmailSignInForm';
import { ForgotPasswordForm } from './ForgotPasswordForm';
import { OneTimeCodePanel } from './OneTimeCodePanel';
import { SignUpForm } from './SignUpForm';
import { useBrowserSignIn } from './useBrowserSignIn';
import '../account.css';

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

function AuthFrame({ children }: { children: ReactNode }) {
  return (
    <section className="quorvel-auth">
      <div className="quorvel-auth__frame">
        <div className="quorvel-auth__visual" aria-hidden>
          <Image src={sharedAssetPaths.astronaut} alt="" loading="eager" className="quorvel-auth__artwork" />
        </div>
        <div className="quorvel-auth__content">{children}</div>
      </div>
    </section>
  );
}

interface AuthFormLayoutProps {
  title: ReactNode;
  description: ReactNode;
  form: ReactNode;
  /** Links to the other forms. */
  navigation: ReactNode;
  /** Buttons of the other ways to sign in. */
  social: ReactNode;
  extension: ReactNode;
}

function AuthFormLayout({ title, description, form, navigation, social, extension }: AuthFormLayoutProps) {
  return (
    <div className="quorvel-form-stack">
      <header className="mb-2 flex flex-col gap-1">
        <h2 className="text-h1">{title}</h2>
        <p className="text-muted">{description}</p>
      </header>
      {form}
      <div className="flex flex-wrap items-center justify-center gap-3 text-label text-muted">{navigation}</div>
      <div className="flex flex-col gap-2 border-t border-line-soft pt-5">{social}</div>
      {extension}
    </div>
  );
}

interface SocialSignInButtonsProps {
  google: string;
  kakao: string;
  onGoogle(): void;
  onKakao(): void;
  disabled?: boolean;
}

function SocialSignInButtons({ google, kakao, onGoogle, onKakao, disabled = false }: SocialSignInButtonsProps) {
  const providers = [
    { name: 'google', label: google, icon: sharedAssetPaths.googleSymbol, onClick: onGoogle },
    { name: 'kakao', label: kakao, icon: sharedAssetPaths.kakaoSymbol, onClick: onKakao },
  ];
  return providers.map(({ name, label, icon, onClick }) => (
    <button
      key={name}
      type="button"
      className={`quorvel-social-button quorvel-social-button--${name}`}
      disabled={disabled}
      onClick={onClick}
    >
      <img src={icon} alt="" aria-hidden width={20} height={20} className="quorvel-social-button__icon" />
      <span className="quorvel-social-button__label">{label}</span>
    </button>
  ));
}
