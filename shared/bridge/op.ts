/** One operation of a request channel: the record that the page sends and the one that it gets back. */
export interface Op<Args, Result> {
  args: Args;
  result: Result;
}

/** An operation without arguments. */
export type NoArgs = Record<string, never>;

export interface IpcOpRequest {
  op: string;
  args?: Record<string, unknown>;
}
