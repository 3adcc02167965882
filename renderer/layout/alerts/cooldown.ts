const COOLDOWN_MS = 5_000;

/** One notice for each session at a time, and not one after the other. */
export class SessionAlerts {
  private readonly shown = new Map<string, number>();
  private readonly last = new Map<string, number>();

  constructor(private readonly dismiss: (toast: number) => void) {}

  /** False when the session told of itself a moment ago. */
  begin(key: string, now = Date.now()): boolean {
    if (now - (this.last.get(key) ?? 0) < COOLDOWN_MS) return false;
    this.last.set(key, now);
    return true;
  }

  replace(key: string, show: () => number): void {
    const former = this.shown.get(key);
    if (former !== undefined) this.dismiss(former);
    this.shown.set(key, show());
  }

  /** What comes next is news, also after a question that was answered on screen without a notice. */
  end(key: string): void {
    this.last.delete(key);
    const toast = this.shown.get(key);
    if (toast === undefined) return;
    this.dismiss(toast);
    this.shown.delete(key);
  }
}
