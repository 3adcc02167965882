import type { Part } from "../client/records";

/** Longest time for which streamed text is in memory only. */
const storedWithin = 900;

/** Parts whose latest text is not stored yet. */
export class StreamedParts {
  private readonly parts = new Map<string, Part>();
  private timer: NodeJS.Timeout | undefined;

  constructor(private readonly store: (parts: Iterable<Part>) => void) {}

  keep(part: Part): void {
    this.parts.set(part.id, part);
    this.timer ??= setTimeout(() => this.flush(), storedWithin);
  }

  drop(isGone: (part: Part) => boolean): void {
    for (const part of this.parts.values()) if (isGone(part)) this.parts.delete(part.id);
  }

  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (this.parts.size === 0) return;
    this.store(this.parts.values());
    this.parts.clear();
  }
}
