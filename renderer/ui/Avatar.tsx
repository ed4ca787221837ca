import { UserRound } from 'lucide-react';
import { useState } from 'react';
import { avatarGradient } from './avatarGradient';
import { classNames } from './classNames';
import { Image } from './Image';

interface AvatarProps {
  src?: string | null;
  name: string;
  /** Gives the frame its size. */
  className?: string;
  /** Edge of the picture in pixels. */
  size?: number;
}

export function Avatar({ src, name, className = 'size-8', size = 32 }: AvatarProps) {
  const [failed, setFailed] = useState('');
  const address = src?.trim();
  const frame = classNames('flex-none overflow-hidden rounded-full', className);
  if (address && address !== failed) {
    return (
      <Image
        src={address}
        alt={name}
        width={size}
        height={size}
        loading="eager"
        className={classNames(frame, 'bg-surface-muted object-cover')}
        onError={() => setFailed(address)}
      />
    );
  }
  return (
    <span
      role="img"
      aria-label={name}
      className={classNames('inline-grid place-items-center text-white', frame)}
      style={{ background: avatarGradient(name) }}
    >
      <UserRound aria-hidden size={size / 2} />
    </span>
  );
}
