import type { ReactNode } from 'react';
import type { AccountTab } from '../../core/appRoute';
import { ACCOUNT_PATHS } from '../../core/routes/appPaths';
import { NavigationStore } from '../../core/routes/navigationStore';
import { useSourceText, useTranslation } from '../../text';
import { classNames, ScrollStrip } from '../../ui';

/** The pages that have a place in the tab bar, in its order. */
const TABS = [
  { tab: 'settings', labelKey: 'account.accountSettings' },
  { tab: 'credits', labelKey: 'account.creditUsage' },
  { tab: 'subscription', labelKey: 'account.subscription' },
] as const;

interface AccountTabsProps {
  /** The route's tab; a page without a place in the bar marks none. */
  tab: AccountTab;
  children: ReactNode;
}

export function AccountTabs({ tab, children }: AccountTabsProps) {
  const { t } = useTranslation();
  const say = useSourceText();
  const navigatePath = NavigationStore((state) => state.navigatePath);
  return (
    <AccountLayout
      title={t('account.myPage')}
      navigation={
        <ScrollStrip activeKey={tab} previousLabel={say('이전 항목 보기')} nextLabel={say('다음 항목 보기')}>
          {TABS.map((entry) => (
            <button
              key={entry.tab}
              type="button"
              aria-current={entry.tab === tab ? 'page' : undefined}
              className={classNames('quorvel-account__tab', entry.tab === tab && 'quorvel-account__tab--active')}
              onClick={() => navigatePath(ACCOUNT_PATHS[entry.tab])}
            >
              {t(entry.labelKey)}
            </button>
          ))}
        </ScrollStrip>
      }
    >
      {children}
    </AccountLayout>
  );
}

interface AccountLayoutProps {
  title: string;
  navigation: ReactNode;
  children?: ReactNode;
}

function AccountLayout({ title, navigation, children }: AccountLayoutProps) {
  return (
    <section className="quorvel-account quorvel-page-stack">
      <h1>{title}</h1>
      <nav className="quorvel-account__nav quorvel-tabs" aria-label={title}>
        {navigation}
      </nav>
      <div className="quorvel-account__content min-w-0">{children}</div>
    </section>
  );
}
