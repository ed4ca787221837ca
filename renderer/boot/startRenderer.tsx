import { createRoot } from 'react-dom/client';
import { isDesktop } from '../core/desktopBridge';
import { getRuntimeConfig, type RuntimeConfig, setRuntimeConfig } from '../core/runtimeConfig';
import { type AppServices, ServicesProvider } from '../core/services';
import { SessionStore } from '../core/sessionStore';
import { DesktopShell } from '../shell/DesktopShell';
import { applyUiLanguage } from '../text';
import { copyWithoutColours } from './copyWithoutColours';
import { createAppServices } from './createAppServices';
import { systemLanguages } from './systemLanguages';

/** Builds the services, settles the language and draws the first frame, in this order. */
export async function startRenderer(): Promise<void> {
  const root = document.getElementById('root');
  if (!root) return;
  try {
    const config = runtimeConfig();
    setRuntimeConfig(config);
    const withoutHost = isDesktop() ? null : await import('../withoutHost');
    const services = createAppServices(config, { withoutHost });
    await applyUiLanguage(services.appSettings, systemLanguages);
    // Preloads the answer while the first frame is drawn: the first screen shares this request.
    services.auth.getSession().catch(() => {});
    document.addEventListener('copy', copyWithoutColours);
    createRoot(root).render(<SessionRoot services={services} />);
  } catch {
    root.textContent = 'QUORVEL could not start. Please restart the app.';
  }
}

/** A plain browser has no host to sign requests with: everything then lives in the page. */
function runtimeConfig(): RuntimeConfig {
  const config = getRuntimeConfig();
  return isDesktop() ? config : { ...config, runtime: 'mock', apiMode: 'mock' };
}

/** Another account gets a view tree of its own; the services stay. */
export function SessionRoot({ services }: { services: AppServices }) {
  const epoch = SessionStore((state) => state.sessionEpoch);
  return <AppRoot key={epoch} services={services} />;
}

function AppRoot({ services }: { services: AppServices }) {
  return (
    <ServicesProvider services={services}>
      <DesktopShell />
    </ServicesProvider>
  );
}
