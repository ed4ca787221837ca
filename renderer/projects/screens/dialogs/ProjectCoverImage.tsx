import { type CSSProperties, type ReactNode, useMemo, useState } from 'react';
import { useServices } from '../../../core/services';
import { avatarGradient, classNames, Image } from '../../../ui';
import type { Project } from '../../model/project';

interface ProjectCoverImageProps {
  project: Pick<Project, 'name' | 'coverKey' | 'coverImageId'>;
  /** An image that isn't stored yet; shown in place of the project's own. */
  localPreviewUrl?: string | null;
  className?: string;
  style?: CSSProperties;
  /** Drawn over the cover. */
  children?: ReactNode;
}

/** The image that somebody uploaded for the project, or else the gradient of its built-in cover. */
export function ProjectCoverImage({ project, localPreviewUrl, className, style, children }: ProjectCoverImageProps) {
  const { projectCovers } = useServices();
  const { name, coverKey, coverImageId } = project;
  const storedUrl = useMemo(
    () => (coverImageId ? projectCovers.resolveUrl(coverImageId) : null),
    [projectCovers, coverImageId],
  );
  const [unreadableUrl, setUnreadableUrl] = useState<string | null>(null);
  const url = localPreviewUrl ?? storedUrl;
  const image = url !== unreadableUrl && url;
  return (
    <div
      className={classNames('relative size-full overflow-hidden', className)}
      style={{ ...(!image && { background: avatarGradient(coverKey ?? name) }), ...style }}
    >
      {image && <Image src={image} alt="" fill className="object-cover" onError={() => setUnreadableUrl(image)} />}
      {children && <div className="relative z-1">{children}</div>}
    </div>
  );
}
