// The pages of the public site that the application shows itself: notices, contact and the catalogue of plugins.
import { useEffect } from 'react';
import { PLUGIN_CATEGORIES, pluginLibraryPath } from '../../core/plugins/launchPaths';
import { WEB_PLUGIN_PATH } from '../../core/routes/routePaths';
import { ContentState, lazyWorkspace } from '../../ui';
import { ContactPage } from './ContactPage';
import { NoticeList } from './NoticeList';
import { PluginCategoryPage } from './PluginCategoryPage';
import { PublicPluginCatalog } from './PublicPluginCatalog';
import { usePublicContext, usePublicSearchParams, usePublicText } from './publicContext';
import { PublicPageSkeleton } from './publicPieces';

// Lazy, since it brings the rich-text view with it.
const NoticeDetailContent = lazyWorkspace(
  async () => (await import('./NoticeDetailContent')).NoticeDetailContent,
  <NoticeSkeleton />,
);

export function PublicPages() {
  const { pathname } = usePublicContext();
  const text = usePublicText();

  if (pathname === '/contact') return <ContactPage />;
  if (pathname === '/notice') return <NoticeList />;
  const noticeId = /^\/notice\/([0-9]+)$/.exec(pathname)?.[1];
  if (noticeId) return <NoticeDetailContent id={noticeId} />;
  if (WEB_PLUGIN_PATH.test(pathname)) return <ProjectPluginRedirect />;
  const category = PLUGIN_CATEGORIES.find(({ segment }) => pathname === `/plugin/${segment}`);
  if (category) return <PluginCategoryPage category={category.categoryType} title={category.label} />;
  if (pathname === '/plugin') return <PublicPluginCatalog />;
  return <ContentState isPage state="empty" message={text('요청하신 페이지를 찾을 수 없습니다.')} />;
}

function NoticeSkeleton() {
  return <PublicPageSkeleton label={usePublicText()('불러오는 중...')} />;
}

/** The web site's page of one plugin: the application has the catalogue instead. */
function ProjectPluginRedirect() {
  const { navigate } = usePublicContext();
  const target = pluginLibraryPath(usePublicSearchParams().get('projectId'));
  useEffect(() => navigate(target, true), [navigate, target]);
  return null;
}
