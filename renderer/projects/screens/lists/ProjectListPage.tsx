import { Plus } from 'lucide-react';
import { Fragment, type ReactNode } from 'react';
import {
  Button,
  ContentState,
  FailureState,
  SelectBox,
  type SelectOption,
  SkeletonCard,
  SkeletonStatus,
} from '../../../ui';
import { CardGrid } from './CardGrid';
import { CreateProjectTile } from './CreateProjectTile';

interface ProjectListPageProps<T, Sort extends string> {
  items: readonly T[];
  itemKey: (item: T) => string;
  renderCard: (item: T) => ReactNode;
  sort: Sort;
  onSort: (sort: Sort) => void;
  sorts: readonly SelectOption<Sort>[];
  labels: {
    title: string;
    sort: string;
    create: string;
    loading: string;
    empty: string;
    error: string;
    retry: string;
  };
  loading: boolean;
  error: boolean;
  onRetry: () => void;
  onCreate: () => void;
  /** Beside the create button. */
  toolbar?: ReactNode;
  /** Under the toolbar: what came of its other controls. */
  notice?: ReactNode;
  /** After the cards of the items, in every order. */
  extraCards?: readonly ReactNode[];
  /** Dialogs. */
  children?: ReactNode;
}

/** The page of a list of projects: toolbar, cards, and what stands in for them. */
export function ProjectListPage<T, Sort extends string>({
  items,
  itemKey,
  renderCard,
  sort,
  onSort,
  sorts,
  labels,
  loading,
  error,
  onRetry,
  onCreate,
  toolbar,
  notice,
  extraCards = [],
  children,
}: ProjectListPageProps<T, Sort>) {
  const isEmpty = items.length === 0 && extraCards.length === 0;
  return (
    <section className="quorvel-project-list quorvel-page-stack">
      <header className="flex flex-wrap items-center justify-end gap-x-2 gap-y-4">
        <h1 className="mr-auto">{labels.title}</h1>
        <SelectBox value={sort} onChange={onSort} options={sorts} ariaLabel={labels.sort} fitContent />
        <div className="flex flex-wrap justify-end gap-2">
          <Button onClick={onCreate}>
            <Plus aria-hidden />
            {labels.create}
          </Button>
          {toolbar}
        </div>
      </header>
      {notice}
      {error && (
        <FailureState
          layout={isEmpty ? 'block' : 'inline'}
          message={labels.error}
          retryLabel={labels.retry}
          onRetry={onRetry}
        />
      )}
      {loading && isEmpty && (
        <SkeletonStatus label={labels.loading}>
          <CardGrid>
            <SkeletonCard />
            <SkeletonCard />
            <SkeletonCard />
          </CardGrid>
        </SkeletonStatus>
      )}
      {!(loading && isEmpty) && !(error && isEmpty) && (
        <CardGrid>
          {items.map((item) => (
            <Fragment key={itemKey(item)}>{renderCard(item)}</Fragment>
          ))}
          {extraCards}
          <CreateProjectTile label={labels.create} onClick={onCreate} />
        </CardGrid>
      )}
      {isEmpty && !loading && !error && <ContentState state="empty" message={labels.empty} />}
      {children}
    </section>
  );
}
