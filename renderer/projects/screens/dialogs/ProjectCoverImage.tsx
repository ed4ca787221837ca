import { type CSSProperties, type ReactNode, useMemo, useState } from 'react';
import { useServices } from '../../../core/services';
import { avatarGradient, classNames, Image, projectCoverPaths } from '../../../ui';
import { textHash } from '../../model/files/textHash';
import type { Project } from '../../model/project';

interface ProjectCoverImageProps {
  project: Pick<Project, 'name' | 'coverKey' | 'coverImageId'> & { id?: string };
  /** An image that isn't stored yet; shown in place of the project's own. */
  localPreviewUrl?: string | null;
  className?: string;
  style?: CSSProperties;
  /** Drawn over the cover. */
  children?: ReactNode;
}

/** Two projects of one name, or one colour, can be told apart. One that isn't made yet has only its colour. */
function drawingOf(id?: string): string {
  if (!id) return '';
  const path = projectCoverPaths[Number.parseInt(textHash(id), 16) % projectCoverPaths.length];
  return `url("${path}") center / cover, `;
}

/** The image that somebody uploaded for the project, or else a drawing over the gradient of its built-in cover. */
export function ProjectCoverImage({ project, localPreviewUrl, className, style, children }: ProjectCoverImageProps) {
  const { projectCovers } = useServices();
  const { id, name, coverKey, coverImageId } = project;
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
      style={{ ...(!image && { background: drawingOf(id) + avatarGradient(coverKey ?? name) }), ...style }}
    >
      {image && <Image src={image} alt="" fill className="object-cover" onError={() => setUnreadableUrl(image)} />}
      {children && <div className="relative z-1">{children}</div>}
    </div>
  );
}
