const COOLDOWN_MS = 5_000;

interface Notice {
  readonly toast: number;
  readonly isWaiting: () => Promise<boolean>;
}

/** One notice for each session at a time, and not one after the other. */
export class SessionAlerts {
  private readonly shown = new Map<string, Notice>();
  private readonly last = new Map<string, number>();

  constructor(private readonly dismiss: (toast: number) => void) {}

  /** False when the session told of itself a moment ago. */
  begin(key: string, now = Date.now()): boolean {
    if (now - (this.last.get(key) ?? 0) < COOLDOWN_MS) return false;
    this.last.set(key, now);
    return true;
  }

  /** `isWaiting` tells whether the session still waits for an answer. */
  replace(key: string, show: () => number, isWaiting: Notice["isWaiting"]): void {
    const former = this.shown.get(key);
    if (former) this.dismiss(former.toast);
    this.shown.set(key, { toast: show(), isWaiting });
  }

  /** A server that died forgot its questions without a word. What can't be told stays. */
  async endForgotten(): Promise<void> {
    await Promise.all(
      [...this.shown].map(async ([key, notice]) => {
        const isWaiting = await notice.isWaiting().catch(() => true);
        if (!isWaiting && this.shown.get(key) === notice) this.end(key);
      }),
    );
  }

  /** What comes next is news, also after a question that was answered on screen without a notice. */
  end(key: string): void {
    this.last.delete(key);
    const notice = this.shown.get(key);
    if (!notice) return;
    this.dismiss(notice.toast);
    this.shown.delete(key);
  }
}
