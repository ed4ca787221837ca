export interface ProcessSpec {
  processId: string;
  cwd?: string;
  args?: string[];
}

export interface ProcessHandle {
  handleId: string;
  pid: number;
}

/** Starts programs outside the application. */
export interface ProcessRunner {
  spawn(spec: ProcessSpec): Promise<ProcessHandle>;
  /** Gives the exit code. */
  wait(handle: ProcessHandle): Promise<number>;
  kill(handle: ProcessHandle): Promise<void>;
  isRunning(handle: ProcessHandle): Promise<boolean>;
}
