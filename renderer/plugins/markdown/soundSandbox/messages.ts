// What the application and its sound sandbox say to each other.

/** Without a code it only asks whether the sandbox still answers. */
export interface SandboxRequest {
  id: number;
  code?: string;
}

export interface SandboxAnswer {
  id: number;
  /** What the code failed with. */
  error?: string;
  /** The sandbox holds more than any sound needs. */
  isFull?: boolean;
}
