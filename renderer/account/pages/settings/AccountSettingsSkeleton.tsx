import { Panel, Skeleton, SkeletonStatus } from '../../../ui';
import { SettingsColumns } from './SettingsColumns';

/** The shape of the settings while they are read; `message` is for those who can't see it. */
export function AccountSettingsSkeleton({ message }: { message: string }) {
  const small = (
    <Panel>
      <Skeleton className="h-5 w-28" />
      <Skeleton className="mt-4 h-10" />
    </Panel>
  );
  return (
    <SkeletonStatus label={message}>
      <SettingsColumns
        profile={
          <Panel>
            <Skeleton className="h-5 w-24" />
            <Skeleton className="mt-4 size-14 rounded-full" />
            <Skeleton className="mt-6 h-10" />
            <Skeleton className="mt-6 h-10" />
          </Panel>
        }
        others={
          <>
            {small}
            {small}
            {small}
          </>
        }
      />
    </SkeletonStatus>
  );
}
