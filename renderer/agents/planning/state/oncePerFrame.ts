/** Throttles drawing to once a frame: words come faster than they can be drawn. */
export class OncePerFrame {
  private request: number | null = null;

  constructor(private readonly run: () => void) {}

  soon(): void {
    this.request ??= requestAnimationFrame(() => {
      this.request = null;
      this.run();
    });
  }

  cancel(): void {
    if (this.request !== null) cancelAnimationFrame(this.request);
    this.request = null;
  }
}
