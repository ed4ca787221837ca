// What the public pages see of the application: notices, contact and catalogue need no account, and nothing but this
// value. Their own texts are Korean source texts.
import {
  type ComponentPropsWithRef,
  type ComponentType,
  createContext,
  type ReactNode,
  useCallback,
  useContext,
} from 'react';
import { translateSourceText } from '../../text';

type LinkProps = ComponentPropsWithRef<'a'> & { href: string };

export interface PublicPageContext {
  pathname: string;
  /** The address's query, without its question mark. */
  search: string;
  language: string;
  /** A link that stays inside the application. */
  Link: ComponentType<LinkProps>;
  navigate(address: string, replace?: boolean): void;
  /** The body of the service's reply, unchecked; it is asked for in the page's language. */
  get(path: string): Promise<unknown>;
  post(path: string, body: unknown): Promise<unknown>;
  startPlugin(pluginType: string): void;
}

const PublicContext = createContext<PublicPageContext | null>(null);

export function PublicProvider({ value, children }: { value: PublicPageContext; children: ReactNode }) {
  return <PublicContext value={value}>{children}</PublicContext>;
}

export function usePublicContext(): PublicPageContext {
  const context = useContext(PublicContext);
  if (!context) throw new Error('PublicProvider is required');
  return context;
}

export const usePublicSearchParams = () => new URLSearchParams(usePublicContext().search);

export function usePublicText(): (text: string) => string {
  const { language } = usePublicContext();
  return useCallback((text) => translateSourceText(text, language), [language]);
}

export function PublicText({ value }: { value: string }) {
  return usePublicText()(value);
}

export function PublicLink(props: LinkProps) {
  const { Link } = usePublicContext();
  return <Link {...props} />;
}
