import { createStore } from 'zustand';

/** Something that running work asks of people. While no screen shows it, and when that screen goes, it is answered `otherwise`. */
export class Question<Subject, Answer> {
  readonly state = createStore<{ subject: Subject | null }>(() => ({ subject: null }));
  private give: ((answer: Answer) => void) | null = null;
  private isShown = false;

  constructor(private readonly otherwise: Answer) {}

  ask(subject: Subject): Promise<Answer> {
    this.answer(this.otherwise);
    if (!this.isShown) return Promise.resolve(this.otherwise);
    this.state.setState({ subject });
    return new Promise((resolve) => {
      this.give = resolve;
    });
  }

  answer(answer: Answer): void {
    this.give?.(answer);
    this.give = null;
    this.state.setState({ subject: null });
  }

  /** To be called by the screen that shows the question. Returns the cleanup. */
  show(): () => void {
    this.isShown = true;
    return () => {
      this.isShown = false;
      this.answer(this.otherwise);
    };
  }
}
