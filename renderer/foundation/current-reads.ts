/**
 * Reads each thing once at a time, for all who ask. News of it meanwhile make exactly one more read: the
 * answer may be from before.
 */
export function createCurrentReads<Thing, Answer>(read: (thing: Thing) => Promise<Answer>) {
  const running = new Map<Thing, Promise<Answer>>();
  const changed = new Set<Thing>();

  async function readUntilCurrent(thing: Thing): Promise<Answer> {
    changed.delete(thing);
    const answer = read(thing);
    await answer.catch(() => {});
    if (changed.has(thing)) return readUntilCurrent(thing);
    running.delete(thing);
    return answer;
  }

  return {
    isRunning: (thing: Thing) => running.has(thing),
    start(thing: Thing, isNews: boolean): Promise<Answer> {
      if (isNews && running.has(thing)) changed.add(thing);
      const answer = running.get(thing) ?? readUntilCurrent(thing);
      running.set(thing, answer);
      return answer;
    },
  };
}
