import { AsyncLocalStorage } from "node:async_hooks";

/** How many pieces a long change has examined, of those that it is known to examine. */
export interface Progress {
  readonly done: number;
  readonly of: number;
}

interface Call {
  readonly tell: (progress: Progress) => void;
  done: number;
  of: number;
}

/** The examination knows pieces, and not who waits for them. */
const calls = new AsyncLocalStorage<Call>();

const period = 1000;

/** Runs a call whose caller may be told how far it has got. */
export const withProgress = <Result>(tell: Call["tell"], work: () => Promise<Result>) =>
  calls.run({ tell, done: 0, of: 0 }, work);

/** Tells it once this takes longer than two seconds: a short change is over before anybody has read that. */
export async function whileTelling<Result>(work: () => Promise<Result>): Promise<Result> {
  const call = calls.getStore();
  if (!call) return work();
  let seconds = 0;
  const timer = setInterval(() => {
    seconds += 1;
    if (seconds > 1) call.tell({ done: call.done, of: call.of });
  }, period);
  return work().finally(() => clearInterval(timer));
}

export function noteToExamine(pieces: number): void {
  const call = calls.getStore();
  if (call) call.of += pieces;
}

export function noteExamined(): void {
  const call = calls.getStore();
  if (call) call.done += 1;
}
