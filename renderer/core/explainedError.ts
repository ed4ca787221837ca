/** A failure that the texts of the application explain. Its message is for records and the log. */
export class ExplainedError extends Error {
  constructor(
    message: string,
    /** null: the message is in the person's language already. */
    readonly textKey: string | null,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}
