import type * as withoutHost from '../withoutHost';

/** What stands in for the host and the disk in a plain browser; null in the desktop application, which never loads it. */
export type StandIns = typeof withoutHost | null;
