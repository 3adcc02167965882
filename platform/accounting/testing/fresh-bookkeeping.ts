import { afterAll, beforeEach } from "vitest";
import { type Bookkeeping, openBookkeeping } from "./bookkeeper";

interface FreshBookkeeping extends Bookkeeping {
  /** For tests that tell several stories. */
  restart(): Promise<void>;
}

/** For all tests of a file, each of which finds the company as it was opened. */
export async function openFreshBookkeeping(): Promise<FreshBookkeeping> {
  const desk = await openBookkeeping();
  const restart = await desk.books.keep();
  beforeEach(restart);
  afterAll(desk.books.close);
  return { ...desk, restart };
}
