import { useMutation, useQuery } from '@tanstack/react-query';
import { ArrowUpRight, Download } from 'lucide-react';
import { BRIDGE_CHANNELS } from '../../../shared/bridge';
import { invokeDesktop } from '../../core/desktopBridge';
import { useUiLanguage } from '../../text';

const APP_UPDATE_TEXTS = {
  ko: {
    title: '업데이트 가능',
    download: '새 버전 다운로드',
    error: '다운로드를 열지 못했습니다. 다시 시도해 주세요.',
  },
  en: {
    title: 'Update available',
    download: 'Download new version',
    error: 'Could not open download. Please try again.',
  },
  fr: {
    title: 'Mise à jour disponible',
    download: 'Télécharger la nouvelle version',
    error: 'Impossible d’ouvrir le téléchargement. Réessayez.',
  },
};

export function UpdateAvailableButton({ collapsed }: { collapsed: boolean }) {
  const { update, download } = useAppUpdate();
  const language = useUiLanguage();
  if (!update) return null;

  const texts = APP_UPDATE_TEXTS[language === 'ko' || language === 'en' ? language : 'fr'];
  const label = `${texts.download} · v${update.currentVersion}`;
  return (
    <>
      <button
        type="button"
        className="quorvel-nav-item"
        aria-label={label}
        title={download.isError ? texts.error : label}
        disabled={download.isPending}
        onClick={() => download.mutate()}
      >
        <span className="relative">
          <Download aria-hidden strokeWidth={1.7} />
          {collapsed && <span className="absolute -top-0.5 -right-0.5 size-2 rounded-full bg-accent" />}
        </span>
        {!collapsed && (
          <>
            <span className="min-w-0 flex-1">
              <span className="block truncate text-label text-ink">{texts.title}</span>
              <span className="block truncate text-caption text-subtle">v{update.currentVersion}</span>
            </span>
            <ArrowUpRight aria-hidden />
          </>
        )}
      </button>
      {download.isError && (
        <p role="alert" className={collapsed ? 'sr-only' : 'px-2.5 text-caption text-danger'}>
          {texts.error}
        </p>
      )}
    </>
  );
}

/** The newer version of the application, where there is one. The host asks for it once while it runs. */
function useAppUpdate() {
  const { data: update } = useQuery({
    queryKey: ['desktop-app-update'],
    queryFn: () => invokeDesktop(BRIDGE_CHANNELS.appUpdate, { op: 'get' }),
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  });
  const download = useMutation({ mutationFn: () => invokeDesktop(BRIDGE_CHANNELS.appUpdate, { op: 'open' }) });
  return { update, download };
}
