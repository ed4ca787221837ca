import '../views/media.css';
import { ImageOff } from 'lucide-react';
import { useTranslation } from '../../../text';

interface PictureWaitProps {
  /** The picture can't be loaded now. */
  isMissing: boolean;
}

/** Where a picture will be as soon as it can be shown whole. One that comes at once shows none of it. */
export function PictureWait({ isMissing }: PictureWaitProps) {
  const { t } = useTranslation();
  return (
    <span className="quorvel-generation-status quorvel-picture-wait">
      {isMissing ? <ImageOff aria-hidden /> : <span aria-hidden className="quorvel-turning" />}
      {t(isMissing ? 'media.pictureMissing' : 'common.loading')}
    </span>
  );
}
