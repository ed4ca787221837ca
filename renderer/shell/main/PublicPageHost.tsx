import { useMemo } from 'react';
import { z } from 'zod';
import { PublicPages } from '../../account/public/PublicPages';
import { type PublicPageContext, PublicProvider } from '../../account/public/publicContext';
import { InAppLink } from '../../core/routes/InAppLink';
import { navigateTo } from '../../core/routes/navigateTo';
import { useServices } from '../../core/services';
import { useUiLanguage } from '../../text';
import { startPlugin } from '../startPlugin';

const anyReply = z.unknown();

interface PublicPageHostProps {
  pathname: string;
  /** Without the question mark. */
  search: string;
}

/** Gives the public pages what they need of the application. */
export function PublicPageHost({ pathname, search }: PublicPageHostProps) {
  const { apiClient } = useServices();
  const language = useUiLanguage();
  const value = useMemo<PublicPageContext>(
    () => ({
      pathname,
      search,
      language,
      Link: InAppLink,
      navigate: navigateTo,
      get: (path) => apiClient.get(path, anyReply, { language }),
      post: (path, body) => apiClient.post(path, body, anyReply, { language }),
      startPlugin,
    }),
    [apiClient, pathname, search, language],
  );
  return (
    <PublicProvider value={value}>
      <PublicPages />
    </PublicProvider>
  );
}
