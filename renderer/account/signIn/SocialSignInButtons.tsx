/*
 * Renders one button for each sign-in provider from a fixed list that pairs the caller's label and
 * handler with a shared icon. It keeps no state, so the caller decides when both buttons are
 * disabled.
 */
import { sharedAssetPaths } from '../../ui';

interface SocialSignInButtonsProps {
  google: string;
  kakao: string;
  onGoogle(): void;
  onKakao(): void;
  disabled?: boolean;
}

export function SocialSignInButtons({ google, kakao, onGoogle, onKakao, disabled = false }: SocialSignInButtonsProps) {
  // The name is both the React key and the suffix of the CSS modifier class, so it has to match
  // the stylesheet.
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
