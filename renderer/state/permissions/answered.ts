const MAX_RESPONDED = 1000;
const RESPONDED_TTL_MS = 3_600_000;

/** Remembers which requests were answered, so that each is answered once however often it is met. */
export function createAnsweredRequests() {
  const answered = new Map<string, number>();

  return {
    /** Whether this request still has to be answered; it counts as answered from now on. */
    take(id: string): boolean {
      const isNew = !answered.delete(id);
      const now = Date.now();
      answered.set(id, now);
      for (const [oldest, time] of answered) {
        if (now - time < RESPONDED_TTL_MS && answered.size <= MAX_RESPONDED) break;
        answered.delete(oldest);
      }
      return isNew;
    },
    forget: (id: string) => void answered.delete(id),
  };
}
