// What account and sign-in screens see of the application: one value in place of services, session and routes.
import { createContext, Fragment, type ReactNode, useContext } from 'react';
import { type DateValue, formatDate, formatNumber } from '../text';
import type { AccountTab } from './appRoute';
import type { AppServices } from './services';

type ProductServices = Pick<AppServices, Extract<keyof AppServices, 'auth' | 'billing' | 'credits' | 'plugins'>>;

export interface ProductPlatform extends ProductServices {
  accountId: string | null;
  /** The session epoch; everything below the provider is built anew when it changes. */
  sessionKey: string;
  /** Whether the account is still the one for which this value was built. */
  isCurrentSession(): boolean;
  language: string;
  /** A key without a text shows itself. */
  t(key: string, values?: Record<string, unknown>): string;
  /** Where the maker's terms stand; without a trailing slash. */
  companySiteUrl: string;
  navigate(tab: AccountTab): void;
  contact(): void;
  keys: {
    subscription: readonly unknown[];
    overview: readonly unknown[];
    balance: readonly unknown[];
    creditUsage(months: number): readonly unknown[];
    payments(startDate: string, endDate: string): readonly unknown[];
  };
  /** Reads everything of the account again. */
  invalidateAccount(): Promise<void>;
}

const ProductContext = createContext<ProductPlatform | null>(null);

export function ProductProvider({ platform, children }: { platform: ProductPlatform; children: ReactNode }) {
  return (
    <ProductContext value={platform}>
      <Fragment key={platform.sessionKey}>{children}</Fragment>
    </ProductContext>
  );
}

export function useProduct(): ProductPlatform {
  const platform = useContext(ProductContext);
  if (!platform) throw new Error('ProductProvider is required.');
  return platform;
}

export function useProductFormat() {
  const { language } = useProduct();
  return {
    formatDisplayDate: (date: DateValue) =>
      formatDate(date, { year: 'numeric', month: 'short', day: 'numeric' }, language),
    formatDisplayNumber: (value: number) => formatNumber(value, language),
  };
}
