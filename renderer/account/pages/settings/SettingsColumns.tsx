import type { ReactNode } from 'react';

/** Sets the profile beside the smaller panels, and all of them below each other where there is no room. */
export function SettingsColumns({ profile, others }: { profile: ReactNode; others: ReactNode }) {
  return (
    <div className="@container">
      <div className="grid items-start gap-4 @3xl:grid-cols-2">
        {profile}
        <div className="flex flex-col gap-4">{others}</div>
      </div>
    </div>
  );
}
